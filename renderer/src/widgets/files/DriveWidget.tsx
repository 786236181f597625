// A folder of Files on a desk: what is dropped here is kept there.
import { type DragEvent, useCallback, useEffect, useRef, useState } from 'react'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { keepSame } from '../../../../shared/liveDocuments/keepSame.ts'
import type { FileEntry } from '../../../../shared/records/file.ts'
import {
  fileEntryIcon,
  hasFilesDrag,
  moveEntriesToFolder,
  setFilesDragChip,
  setFilesDragData,
  takeFilesIn,
  useFilesViewStore,
} from '../../files/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { watchChanges } from '../../lib/storeKit/changeNotice.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { replaceContent } from '../kit/contentStep.ts'
import { FolderPickerDialog } from './FolderPickerDialog.tsx'
import styles from './files.module.css'

/** No folder has such an id. */
const ROOT = '/'

export function readDrive(content: string): { bound: boolean; parentId: string | null } {
  const text = content.trim()
  return { bound: text !== '', parentId: text === ROOT ? null : text || null }
}

export default function DriveWidget({ widget, inline }: WidgetBodyProps) {
  const { bound, parentId } = readDrive(widget.content)
  const { editable } = usePresentation()
  const [entries, setEntries] = useState<FileEntry[] | 'failed' | null>(null)
  const [name, setName] = useState('')
  const [isGone, setGone] = useState(false)
  const [choosing, setChoosing] = useState(false)
  const [over, setOver] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  const asked = useRef(0)

  const load = useCallback(async () => {
    const own = ++asked.current
    if (!bound) return
    const [listed, folder] = await Promise.all([
      api.fileManager.list(parentId).catch(() => 'failed' as const),
      parentId ? api.fileManager.get(parentId).catch(() => undefined) : undefined,
    ])
    if (own !== asked.current) return
    // Asked after each change anywhere: mostly it is what it was, and thousands of entries are not drawn anew.
    setEntries((before) => keepSame(before, listed))
    setGone(folder === null)
    setName(parentId ? (folder?.name ?? 'Folder') : 'All files')
  }, [bound, parentId])
  useEffect(() => {
    setEntries(null)
    void load()
    return watchChanges(() => void load())
  }, [load])

  const bind = (folderId: string | null, title: string) => replaceContent(widget, 'Choose the folder', { content: folderId ?? ROOT, title })
  async function pick(folderId: string | null) {
    setChoosing(false)
    const folder = folderId && (await api.fileManager.get(folderId).catch(() => null))
    await bind(folderId, folder ? folder.name : folderId ? 'Drive' : 'All files')
  }
  async function add(files: readonly File[]) {
    await takeFilesIn(files, parentId)
    await load()
  }
  async function drop(event: DragEvent) {
    event.preventDefault()
    event.stopPropagation()
    setOver(false)
    const dragged = parseFileDragPayload(event.dataTransfer.getData(FILE_DRAG_TYPE))
    const files = [...event.dataTransfer.files]
    if (dragged.ok) {
      await moveEntriesToFolder(dragged.payload.refs, parentId)
      await load()
    } else if (dragged.reason) showNotice({ text: dragged.reason, icon: 'info' }, 8000)
    else if (files.length) await add(files)
  }
  const takesFiles = editable && !isGone
  /** Anything else is for the desk below. */
  const takes = ({ dataTransfer }: DragEvent) => takesFiles && (hasFilesDrag(dataTransfer) || dataTransfer.types.includes('Files'))
  const openInFiles = () => {
    void useViewStore.getState().goFiles()
    void useFilesViewStore.getState().openFolder(parentId)
  }

  if (!bound) {
    return (
      <WidgetBodyFrame widget={widget} label="Drive" inline={inline}>
        <div className={styles.empty}>
          <SymbolIcon name="folder_open" size={28} />
          <strong>Point this drive at a folder. Files you add save there.</strong>
          {editable && (
            <Button small onClick={() => setChoosing(true)}>
              Choose folder…
            </Button>
          )}
        </div>
        {choosing && (
          <FolderPickerDialog title="Point this drive at a folder" onPick={(id) => void pick(id)} onClose={() => setChoosing(false)} />
        )}
      </WidgetBodyFrame>
    )
  }
  return (
    <WidgetBodyFrame
      widget={widget}
      label={name || 'Drive'}
      inline={inline}
      flush
      aside={
        <>
          {takesFiles && <IconButton small icon="add" label="Add files to this folder" onClick={() => chooser.current?.click()} />}
          {!isGone && <IconButton small icon="open_in_new" label="Open in Files" onClick={openInFiles} />}
          {editable && <IconButton small icon="drive_file_move" label="Point at a different folder" onClick={() => setChoosing(true)} />}
        </>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: files are added by keyboard with the button above */}
      <div
        className={join(styles.drive, over && styles.over)}
        onDragOver={(event) => {
          if (!takes(event)) return
          event.preventDefault()
          event.stopPropagation()
          setOver(true)
        }}
        onDragLeave={() => setOver(false)}
        onDrop={(event) => takes(event) && void drop(event)}
      >
        <input
          ref={chooser}
          type="file"
          multiple
          hidden
          onChange={(event) => {
            const files = [...(event.target.files ?? [])]
            event.target.value = ''
            if (files.length) void add(files)
          }}
        />
        {!entries && <p className={styles.message}>Loading…</p>}
        {entries === 'failed' && (
          <p className={styles.message} role="alert">
            This folder could not be read.{' '}
            <Button small tone="plain" onClick={() => void load()}>
              Try again
            </Button>
          </p>
        )}
        {isGone && <p className={styles.message}>This folder is no longer in Files. It may be in the Trash.</p>}
        {!isGone && entries?.length === 0 && <p className={styles.message}>Empty. Drop files here to save them into this folder.</p>}
        {(entries === 'failed' ? null : entries)?.map((entry) => (
          <button
            key={entry.id}
            type="button"
            draggable
            onDragStart={(event) => {
              event.stopPropagation()
              setFilesDragData(event.dataTransfer, [entry], 'drive-widget')
              setFilesDragChip(event.dataTransfer, [entry])
            }}
            onClick={() => (entry.kind === 'folder' && editable ? void bind(entry.id, entry.name) : openInFiles())}
          >
            <SymbolIcon name={fileEntryIcon(entry)} size={18} />
            <span>{entry.name}</span>
            {entry.kind === 'folder' && entry.childCount !== undefined && <small>{entry.childCount}</small>}
          </button>
        ))}
      </div>
      {choosing && (
        <FolderPickerDialog
          title="Point this drive at a folder"
          currentParentId={parentId}
          onPick={(id) => void pick(id)}
          onClose={() => setChoosing(false)}
        />
      )}
    </WidgetBodyFrame>
  )
}
