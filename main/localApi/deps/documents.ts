// Documents and widget files for the tools of outside agents.
import { markdownToDocument } from '../../../shared/markdown/footnotes.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { Document, DocumentDraft, DocumentPatch } from '../../../shared/records/document.ts'
import type { WidgetFile, WidgetFileDraft } from '../../../shared/records/widgetFile.ts'
import { WAITS_TO_BE_OPENED } from '../../../shared/webAddress/waitingPage.ts'
import {
  getDocument as findDocument,
  listDocuments,
  createDocument as makeDocument,
  updateDocument as writeDocument,
} from '../../db/documents.ts'
import { inTransaction } from '../../db/statements.ts'
import {
  getWidgetFile as findFile,
  createWidgetFile as makeFile,
  placeWidgetFile as placeFile,
  type WidgetFilePatch,
  widgetFileInstances,
  updateWidgetFile as writeFile,
} from '../../db/widgetFiles.ts'
import { updateWidget } from '../../db/widgets.ts'
import { tellDesks, tellWritten } from './notices.ts'
import { isOwn } from './own.ts'
import { keepDocument, noteWritten } from './versions.ts'

export { listDocuments }

export const markdownToDoc = (markdown: string): unknown => markdownToDocument(markdown)

export const getDocument = (id: string): Document | null => (isOwn('documents', id) ? findDocument(id) : null)

export function createDocument(draft: DocumentDraft): Document {
  const document = makeDocument(draft)
  noteWritten(document)
  tellWritten('documents')
  return document
}

/** Written documents keep their page set-up and styles beside the text. */
const withText = (old: unknown, text: unknown): unknown => (isObject(old) && isObject(old.doc) ? { ...old, doc: text } : text)

export function updateDocument(id: string, patch: Pick<DocumentPatch, 'title' | 'body'>): Document | null {
  const document = inTransaction(() => {
    const before = findDocument(id)
    if (!before || patch.body === undefined) return writeDocument(id, patch)
    keepDocument(before)
    const after = writeDocument(id, before.docType === 'doc' ? { ...patch, body: withText(before.body, patch.body) } : patch)
    if (after) noteWritten(after)
    return after
  })
  tellWritten('documents')
  return document
}

export function getWidgetFile(id: string): WidgetFile | null {
  return isOwn('documents', id) ? findFile(id) : null
}

export function createWidgetFile(draft: WidgetFileDraft): WidgetFile {
  const file = makeFile(draft)
  tellWritten('documents')
  return file
}

/** Reaches every desk that shows the file. */
export function updateWidgetFile(id: string, patch: WidgetFilePatch): WidgetFile | null {
  const file = inTransaction(() => {
    const before = patch.content === undefined ? null : findDocument(id)
    if (before) keepDocument(before)
    const written = writeFile(id, patch)
    const after = before && findDocument(id)
    if (after) noteWritten(after)
    return written
  })
  tellDesks(...widgetFileInstances(id).map(({ taskId }) => taskId))
  tellWritten('documents')
  return file
}

export function placeWidgetFile(id: string, place: { taskId: string }) {
  const placed = placeFile(id, place)
  const widget = placed?.kind === 'webview' ? updateWidget(placed.id, { mode: WAITS_TO_BE_OPENED }) : placed
  tellDesks(widget?.taskId)
  return widget
}
