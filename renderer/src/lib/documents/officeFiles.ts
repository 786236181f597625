// Files of other office programs open in our own editors: each becomes a document that bears its name.
import type { FileComment, OfficeSource } from '../../../../bridge/families/office.ts'
import { nameOfFile } from '../../../../shared/officeFiles.ts'
import type { DocComment, Document } from '../../../../shared/records/document.ts'
import { regionOf } from '../../../../shared/sheets/typedText.ts'
import { api } from '../api/index.ts'
import { readyBodySoon } from '../documentSaver/readyBody.ts'
import { pathsOf } from '../link/files.ts'
import { showNotice, useNoticeStore } from '../notice/notices.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { openWhenReady } from '../view/openWhenReady.ts'
import { useViewStore } from '../view/viewStore.ts'
import { documentEditorOf } from './editors.tsx'
import { tellNotKept } from './imported.ts'

/** Which document was made of which stored file: who opens the file again goes on where they were. */
const OPENED = 'ombrix.documents.openedFiles'
const MOST_REMEMBERED = 500
const SLOW_MS = 700

/** `size`: of the file then; what another program has saved since is not in the document. */
function openedBefore(fileId: string): { id: string; size: unknown } | null {
  const stored = readStored(OPENED)
  const [, id, size] = (Array.isArray(stored) && stored.find((one) => Array.isArray(one) && one[0] === fileId)) || []
  return typeof id === 'string' ? { id, size } : null
}
function rememberOpened(fileId: string, documentId: string, size: number | undefined): void {
  const stored = readStored(OPENED)
  const others = Array.isArray(stored) ? stored.filter((one) => Array.isArray(one) && one[0] !== fileId) : []
  writeStored(OPENED, [[fileId, documentId, size], ...others].slice(0, MOST_REMEMBERED))
}

const tell = (text: string, icon: string) => showNotice({ text, icon }, 10_000)

/** The document finds the words of each when it opens, as it does after changes. `place`: where they stand in a text that was there before. */
export async function addComments(
  docId: string,
  comments: readonly FileComment[],
  place: (anchor: string) => string = (anchor) => anchor,
): Promise<DocComment[]> {
  const stored: DocComment[] = []
  for (const { author, text, quote, before = '', after = '', time, parent, resolved } of comments) {
    const parentId = parent === undefined ? undefined : stored[parent]?.id
    const anchor = quote && !parentId ? place(JSON.stringify({ quote, before, after, at: 0 })) : null
    const more = { ...(parentId && { parentId }), ...(time && { createdAt: time }), ...(resolved && { resolved }) }
    stored.push(await api.documents.addComment({ docId, author, body: text, anchor, ...more }))
  }
  return stored
}

/** A dropped or chosen file, by its place on the disk: one that is too large for every reader is never loaded here. */
export async function officeSourceOf(file: File): Promise<OfficeSource> {
  const [path] = await pathsOf([file]).catch(() => [null])
  return path ? { path } : { name: file.name, bytes: new Uint8Array(await file.arrayBuffer()) }
}

/** Null when it could not be read, which the user has been told. */
export async function documentOfFile(source: OfficeSource, isChanged = false): Promise<Document | null> {
  // Most files are there at once; only a long one says that something is going on.
  const waiting = setTimeout(() => tell('Opening the file…', 'hourglass_empty'), SLOW_MS)
  try {
    const read = await api.office.read({ ...source, region: regionOf() })
    clearTimeout(waiting)
    if (!read.ok) {
      tell(read.error, 'warning')
      return null
    }
    const body = await documentEditorOf(read.docType)?.bodyOfFile?.(read)
    if (!body) throw new Error(`No editor takes a file of the type "${read.docType}".`)
    const title = nameOfFile(read.fileName) || 'Imported document'
    const document = await api.documents.create({ docType: read.docType, title, body: (await readyBodySoon(body)).sent })
    if ('comments' in read) await addComments(document.id, read.comments ?? [])
    await useDocumentsStore.getState().refresh()
    const boxes = 'skippedShapes' in read && read.skippedShapes ? ` Shapes that became plain boxes: ${read.skippedShapes}.` : ''
    const about = isChanged
      ? `“${read.fileName}” has changed since, so this is a new copy. The one before stays among your documents.`
      : `Opened a copy of “${read.fileName}”. The file itself stays as it is.`
    tell(`${about}${boxes}${tellNotKept(read.notKept)}`, 'check_circle')
    return document
  } catch (fault) {
    console.error('[documents] a file could not be opened', fault)
    tell('The file could not be opened. Please try again.', 'warning')
    return null
  } finally {
    clearTimeout(waiting)
  }
}

const opening = new Map<string, Promise<boolean>>()

/** A second press while the file is read waits for the first: there would be two copies, and work in the wrong one. */
export function openOfficeFile(source: OfficeSource): Promise<boolean> {
  const fileId = 'fileId' in source ? source.fileId : ''
  const running = opening.get(fileId)
  if (running) return running
  const opened = openOnce(source).finally(() => opening.delete(fileId))
  if (fileId) opening.set(fileId, opened)
  return opened
}

async function openOnce(source: OfficeSource): Promise<boolean> {
  const ready = openWhenReady()
  const fileId = 'fileId' in source ? source.fileId : null
  const size = fileId ? (await api.files.get(fileId).catch(() => null))?.sizeBytes : undefined
  const known = fileId && openedBefore(fileId)
  let isChanged = false
  if (known) {
    await useDocumentsStore.getState().refresh()
    const isThere = useDocumentsStore.getState().list.some(({ id }) => id === known.id)
    isChanged = isThere && typeof known.size === 'number' && size !== undefined && size !== known.size
    if (isThere && !isChanged) {
      if (typeof known.size !== 'number') rememberOpened(fileId, known.id, size)
      useViewStore.getState().goDocument(known.id)
      return true
    }
  }
  const document = await documentOfFile(source, isChanged)
  if (!document) return false
  if (fileId) rememberOpened(fileId, document.id, size)
  // What was just said about it stays.
  const said = useNoticeStore.getState().notice?.text
  ready(said ?? `“${document.title}” is there.`, () => useViewStore.getState().goDocument(document.id))
  return true
}
