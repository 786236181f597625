// What an entry shows of itself wherever it is listed.
import { useEffect, useRef, useState } from 'react'
import type { DocumentEntry, FileEntry } from '../../../../shared/records/file.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../../../shared/records/file.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import { useWidgetFilePlacements } from '../../lib/stores/widgetFiles.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { fileEntryIcon, sizeLabel } from '../store/kinds.ts'
import { useFileThumbnail } from '../thumbnails.ts'
import styles from './pieces.module.css'

function toneOf(entry: FileEntry): Tone | undefined {
  if (entry.kind === 'folder') return 'sky'
  if (entry.kind === 'file') return undefined
  return findWidgetKind(entry.docType === 'widget' ? (entry.widgetKind ?? '') : entry.docType)?.tone
}

/** The picture of the entry, or its icon in the middle of the same room. */
export function EntryPicture({
  entry,
  iconSize,
  pictured = true,
  className,
}: {
  entry: FileEntry
  iconSize: number
  pictured?: boolean
  className?: string
}) {
  const picture = useFileThumbnail(entry, pictured)
  return (
    <span className={join(styles.picture, className)} style={toneStyle(toneOf(entry))}>
      {picture ? (
        <img src={picture} alt="" draggable={false} />
      ) : (
        <SymbolIcon name={fileEntryIcon(entry)} size={iconSize} filled={entry.kind === 'folder' || undefined} />
      )}
    </span>
  )
}

export interface EntryNameProps {
  entry: FileEntry
  renaming: boolean
  onRenamed: (name: string | null) => void
}

export function EntryName({ entry, renaming, onRenamed }: EntryNameProps) {
  const name = entry.name || 'Untitled'
  return renaming ? (
    <NameField name={name} onRenamed={onRenamed} />
  ) : (
    <span className={styles.name} data-tip={name.length > 24 ? name : undefined}>
      {name}
    </span>
  )
}

function NameField({ name, onRenamed }: { name: string; onRenamed: (name: string | null) => void }) {
  const [text, setText] = useState(name)
  const field = useRef<HTMLInputElement>(null)
  const isDone = useRef(false)
  useEffect(() => {
    const own = field.current
    own?.focus()
    // What comes after the last dot says what the file is, and is rarely meant.
    const end = name.lastIndexOf('.')
    own?.setSelectionRange(0, end > 0 ? end : name.length)
  }, [name])
  const finish = (result: string | null) => {
    if (isDone.current) return
    isDone.current = true
    // The keys belong to the list again, unless something else was pressed.
    if (document.activeElement === field.current) field.current?.closest<HTMLElement>('[role=grid]')?.focus()
    onRenamed(result)
  }
  return (
    <input
      ref={field}
      className={join('zv-field', styles.nameField)}
      aria-label={`New name for ${name}`}
      value={text}
      onChange={(event) => setText(event.target.value)}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onBlur={() => finish(text)}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') finish(text)
        if (event.key === 'Escape') finish(null)
      }}
    />
  )
}

/** Which desks show a work widget that is a file. */
export function PlacementLine({ entry }: { entry: DocumentEntry }) {
  const desks = useWidgetFilePlacements(entry.docId)
  if (!desks) return <span className={styles.placements}>&nbsp;</span>
  if (!desks.length) {
    return (
      <span className={styles.placements} data-tip="In Files only. Drag it onto a desk to place it there.">
        In Files only
      </span>
    )
  }
  const shown = desks.slice(0, 2)
  const more = desks.length - shown.length
  return (
    <span className={styles.placements} data-tip={`On ${desks.map(({ deskTitle }) => deskTitle).join(', ')}`}>
      On{' '}
      {shown.map(({ deskId, deskTitle }, at) => (
        <span key={deskId}>
          {at > 0 && (more ? ', ' : ' and ')}
          <button
            type="button"
            tabIndex={-1}
            onClick={(event) => {
              event.stopPropagation()
              useViewStore.getState().goTask(deskId)
            }}
          >
            {deskTitle}
          </button>
        </span>
      ))}
      {more > 0 && ` and ${more} more desk${more === 1 ? '' : 's'}`}
    </span>
  )
}

export const isOverLimit = (entry: FileEntry): boolean => entry.kind === 'file' && entry.sizeBytes > MAX_SYNCED_FILE_BYTES
export const OVER_LIMIT = 'on this device only'
export const OverLimitBadge = () => (
  <span
    className={styles.limit}
    data-tip={`Over the ${sizeLabel(MAX_SYNCED_FILE_BYTES)} limit, so this file's contents stay on this device. Its name and type still appear on your other devices.`}
  >
    {OVER_LIMIT}
  </span>
)
