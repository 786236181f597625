// What an entry shows of itself wherever it is listed.
import { type MouseEvent, useRef } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { DocumentEntry, FileEntry } from '../../../../shared/records/file.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../../../shared/records/file.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import { NameField } from '../../lib/NameField.tsx'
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
  onRename: (name: string) => unknown
  onRenamed: () => void
}

const keepPress = (event: MouseEvent) => event.stopPropagation()

export function EntryName({ entry, renaming, onRename, onRenamed }: EntryNameProps) {
  const name = entry.name || 'Untitled'
  const list = useRef<HTMLElement | null>(null)
  if (renaming) {
    return (
      <NameField
        start={name}
        isOfFile={entry.kind === 'file'}
        className={join('zv-field', styles.nameField)}
        aria-label={`New name for ${name}`}
        onClick={keepPress}
        onDoubleClick={keepPress}
        onFocus={({ currentTarget }) => {
          list.current = currentTarget.closest('[role=grid]')
        }}
        onSave={(next) => next !== '' && onRename(next)}
        onDone={(_, isByKey) => {
          // The keys belong to the list again, unless something else was pressed.
          if (isByKey) list.current?.focus()
          onRenamed()
        }}
      />
    )
  }
  return (
    <span className={styles.name} data-tip={name.length > 24 ? name : undefined}>
      {name}
    </span>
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
      {more > 0 && ` and ${counted(more, 'more desk')}`}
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
