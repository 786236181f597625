// What is kept with a plan: files that were dropped here, and documents and folders that were filed in it.
import { type DragEvent, useCallback, useEffect, useRef, useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { FileEntry } from '../../../shared/records/file.ts'
import { formatTimeAgo } from '../../../shared/timeAgo.ts'
import { api } from '../lib/api/index.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { join } from '../lib/kit/join.ts'
import { Table } from '../lib/kit/Table.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { hasDocumentDrag, readDocumentDragPayload } from '../lib/services/dragTypes.ts'
import { recordUndo } from '../lib/undo/undo.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { fileKindIcon, fileTypeLabel } from './fileKinds.ts'
import styles from './PlanFilesView.module.css'
import { messageOf } from './planStore.ts'

const LARGEST = 40 * 1024 * 1024

async function openEntry(entry: FileEntry) {
  const { go, goDocument } = useViewStore.getState()
  if (entry.kind === 'folder') return go({ kind: 'files', folderId: entry.id })
  if (entry.kind === 'doc') return goDocument(entry.docId)
  const answer = await api.files.open(entry.id).catch((error: unknown) => ({ ok: false as const, error: messageOf(error) }))
  if (!answer.ok) showNotice({ text: `“${entry.name}” could not be opened: ${answer.error}`, icon: 'error' })
}

/** One that fails does not keep the others away, and is named. */
async function keepFiles(files: readonly File[], planId: string): Promise<string[]> {
  const kept: string[] = []
  const failed: string[] = []
  for (const file of files) {
    try {
      if (file.size > LARGEST) throw new Error('it is larger than 40 MB')
      const buffer = new Uint8Array(await file.arrayBuffer())
      kept.push((await api.files.ingestBuffer({ buffer, originalName: file.name, mimeType: file.type, parentId: planId })).id)
    } catch (error) {
      failed.push(`“${file.name}” was not added: ${messageOf(error)}`)
    }
  }
  if (failed.length) showNotice({ text: failed.join(' '), icon: 'warning' }, 10_000)
  return kept
}

export function PlanFilesView({ planId }: { planId: string }) {
  const [entries, setEntries] = useState<readonly FileEntry[] | null>(null)
  const [error, setError] = useState('')
  const [over, setOver] = useState(false)
  const newest = useRef(0)
  const load = useCallback(async () => {
    const own = ++newest.current
    try {
      const list = await api.fileManager.list(planId)
      if (own === newest.current) setEntries(list.toSorted((a, b) => b.updatedAt - a.updatedAt))
    } catch (fault) {
      if (own === newest.current) setError(`Could not load files: ${messageOf(fault)}`)
    }
  }, [planId])
  useEffect(() => {
    void load()
    return () => {
      newest.current++
    }
  }, [load])

  /** A document lies in one place, and comes from where it lay before. */
  const fileHere = async ({ documentId, title }: { documentId: string; title: string }) => {
    const put = async (folderId: string | null) => {
      await api.fileManager.fileDocument(documentId, folderId)
      await load()
    }
    try {
      const before = await api.fileManager.locateDocument(documentId)
      await put(planId)
      recordUndo({ label: `File “${title}”`, undo: () => put(before?.parentId ?? null), redo: () => put(planId) })
    } catch (fault) {
      showNotice({ text: `“${title}” could not be filed: ${messageOf(fault)}`, icon: 'error' })
    }
  }
  const drop = async (event: DragEvent) => {
    event.preventDefault()
    setOver(false)
    const document = readDocumentDragPayload(event.dataTransfer)
    const files = [...event.dataTransfer.files]
    if (document) return fileHere(document)
    const ids = await keepFiles(files, planId)
    await load()
    if (!ids.length) return
    let gone: string[] = []
    recordUndo({
      label: `Add ${counted(ids.length, 'file')}`,
      undo: async () => {
        gone = (await Promise.all(ids.map((id) => api.fileManager.delete(id)))).flat()
        await load()
      },
      redo: async () => {
        await api.fileManager.restore(gone)
        await load()
      },
    })
  }

  return (
    <section
      aria-label="Files"
      className={join(styles.place, over && styles.over)}
      onDragOver={(event) => {
        if (!event.dataTransfer.types.includes('Files') && !hasDocumentDrag(event.dataTransfer)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
        setOver(true)
      }}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Element | null)) setOver(false)
      }}
      onDrop={(event) => void drop(event)}
    >
      {error && <p role="alert">{error}</p>}
      {!entries && !error && <p className={styles.loading}>Loading files…</p>}
      {entries?.length === 0 && (
        <EmptyState className={styles.empty} icon="folder" title="No files in this plan yet.">
          File a document or drop a file here to keep it with the plan.
        </EmptyState>
      )}
      {!!entries?.length && (
        <div className={styles.card}>
          <Table>
            <thead>
              <tr>
                <th>Name</th>
                <th>Type</th>
                <th>Modified</th>
              </tr>
            </thead>
            <tbody>
              {entries.map((entry) => (
                <tr key={entry.id} onClick={() => void openEntry(entry)}>
                  <td>
                    <button type="button" className={styles.name}>
                      <SymbolIcon name={fileKindIcon(entry)} size={18} />
                      {entry.name || 'Untitled'}
                    </button>
                  </td>
                  <td>{fileTypeLabel(entry)}</td>
                  <td>{formatTimeAgo(entry.updatedAt)}</td>
                </tr>
              ))}
            </tbody>
          </Table>
        </div>
      )}
    </section>
  )
}
