// Files on a value: chips, a button that chooses more, and a place to drop them.
import { createContext, type ReactNode, useContext, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import { attachmentIds, mergeAttachments, useAttachmentDrop } from './attachmentDrop.ts'
import type { EditorProps } from './fieldProps.ts'
import styles from './fields.module.css'
import { useFileRecord } from './fileRecords.ts'
import { RemoveButton } from './options.tsx'

const DropZoneContext = createContext<{ busy: boolean } | null>(null)

export interface AttachmentDropZoneProps {
  /** The newest value, also one that was committed a moment ago. */
  current: () => unknown
  commit: (value: string[]) => unknown
  className?: string
  children: ReactNode
}
/** A whole cell or tile as the place to drop on. An attachment editor inside leaves the drops to it. */
export function AttachmentDropZone({ current, commit, className, children }: AttachmentDropZoneProps) {
  const { over, busy, handlers } = useAttachmentDrop({ current, commit })
  return (
    <DropZoneContext value={{ busy }}>
      <div className={join(className, over && styles.over)} {...handlers}>
        {children}
      </div>
    </DropZoneContext>
  )
}

export function AttachmentChip({ id, onRemove }: { id: string; onRemove?: () => void }) {
  const file = useFileRecord(id)
  const [isBroken, setIsBroken] = useState(false)
  const address = pageAddress(`zv-file://${id}`)
  const isPicture = !isBroken && /^image\//i.test(file?.mimeType ?? '')
  return (
    <span className={join(styles.chip, styles.file)}>
      {isPicture ? (
        <img src={address} alt="" loading="lazy" draggable={false} onError={() => setIsBroken(true)} />
      ) : (
        <SymbolIcon name="attach_file" size={13} />
      )}
      {file ? (
        <a href={address} download={file.originalName} target="_blank" rel="noreferrer" onClick={(event) => event.stopPropagation()}>
          {file.originalName}
        </a>
      ) : (
        <span>…</span>
      )}
      {onRemove && <RemoveButton label="Remove" onClick={onRemove} />}
    </span>
  )
}

/** What to say when not every chosen file could be stored. */
export function describeChosen(chosen: number, failed: readonly string[]): string | null {
  if (!failed.length) return null
  if (failed.length < chosen) return `Attached ${chosen - failed.length} of ${chosen}. Could not attach: ${failed.join(', ')}.`
  return chosen === 1 ? `Could not attach ${failed[0]}.` : `Could not attach any of these ${chosen} files.`
}

export function AttachmentEditor({ def, value, variant, onCommit, autoFocus }: EditorProps<string[]>) {
  const zone = useContext(DropZoneContext)
  const latest = useRef({ value, onCommit })
  latest.current = { value, onCommit }
  const { over, busy, handlers } = useAttachmentDrop({
    current: () => latest.current.value,
    commit: (ids) => latest.current.onCommit(ids),
    disabled: !!zone,
  })
  const chooser = useRef<HTMLInputElement>(null)
  const [storing, setStoring] = useState(0)
  const [fault, setFault] = useState<string | null>(null)

  const attach = async (files: readonly File[]) => {
    if (!files.length) return
    setStoring((count) => count + 1)
    const ids: string[] = []
    const failed: string[] = []
    for (const file of files) {
      try {
        const buffer = new Uint8Array(await file.arrayBuffer())
        const mimeType = file.type || 'application/octet-stream'
        ids.push((await api.files.ingestBuffer({ buffer, originalName: file.name, mimeType })).id)
      } catch {
        failed.push(file.name)
      }
    }
    setStoring((count) => count - 1)
    setFault(describeChosen(files.length, failed))
    if (ids.length) latest.current.onCommit(mergeAttachments(latest.current.value, ids))
  }
  const isBusy = storing > 0 || busy || !!zone?.busy
  const isEmpty = variant === 'widget' && !value.length && !isBusy
  return (
    <div className={join(styles.chips, variant === 'widget' && styles.dropArea, over && styles.over)} {...handlers}>
      {value.map((id) => (
        // The file stays in Files: a copied row or an undone step may still show it.
        <AttachmentChip key={id} id={id} onRemove={() => onCommit(attachmentIds(value).filter((one) => one !== id))} />
      ))}
      {isBusy ? (
        <span className={styles.quiet}>
          <SymbolIcon name="progress_activity" size={14} className={styles.turning} /> Attaching…
        </span>
      ) : (
        <button
          type="button"
          className={styles.add}
          aria-label={`Attach to ${def.label}`}
          // biome-ignore lint/a11y/noAutofocus: the user has just opened this cell
          autoFocus={autoFocus}
          onClick={() => chooser.current?.click()}
        >
          <SymbolIcon name="attach_file" size={14} /> attach
        </button>
      )}
      {isEmpty && <span className={styles.quiet}>or drop a picture or file here</span>}
      {fault && (
        <p className={styles.fault} role="alert">
          {fault}
        </p>
      )}
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          const files = [...(target.files ?? [])]
          // The same file can be chosen again.
          target.value = ''
          setFault(null)
          void attach(files)
        }}
      />
    </div>
  )
}
