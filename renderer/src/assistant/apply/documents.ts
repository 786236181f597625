// Documents that the assistant makes, fills and edits.

import { rewrittenDocument } from '../../../../shared/markdown/footnotes.ts'
import { markdownToNodes } from '../../../../shared/markdown/markdownToPage.ts'
import type { PageNode } from '../../../../shared/markdown/pageText.ts'
import type { DocType, Document } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { settleDocument } from '../../lib/documentSaver/documentSaver.ts'
import { awaitOwnBody, forgetOwnBody } from '../../lib/documents/newerBody.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { bodyWithTree, emptyTree, treeOfBody } from '../../lib/richText/body.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { besideBatch, recordUndo } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { documentWord } from './documentWord.ts'
import { addWidget, findWidget } from './onDesk.ts'
import {
  type Asked,
  done,
  type Handlers,
  type ProposalApplyContext,
  type ProposalApplyResult,
  reasonOf,
  refused,
  resolveRef,
  writtenSince,
} from './types.ts'
import { joinBlocks } from './widgetText.ts'

const VERSIONS = 'recoverable in Version history'
const ATTEMPTS = 3

function announce(verb: 'Created' | 'Filled', word: string, title: string, id: string) {
  const open = { label: 'Open', run: () => useViewStore.getState().goDocument(id) }
  showNotice({ text: `${verb} ${word} “${title || 'Untitled'}”`, icon: 'description', action: open }, 8000)
}

/** A made document goes to the Trash and comes back from there. */
function recordCreation(id: string, word: string) {
  const { refresh } = useDocumentsStore.getState()
  recordUndo({
    label: `Create ${word}`,
    undo: async () => {
      await api.documents.delete(id)
      await refresh()
    },
    redo: async () => {
      await api.documents.restore(id)
      await refresh()
    },
  })
}
/** Whether somebody else has written in it since the assistant was asked. */
const isUnread = ({ id, updatedAt }: Document, asked: Asked | undefined): boolean =>
  asked !== undefined && updatedAt > (asked.written.get(id) ?? asked.at)

async function file(id: string, { destinationFolderId }: ProposalApplyContext) {
  if (destinationFolderId) await api.fileManager.fileDocument(id, destinationFolderId).catch(() => null)
}

/** Writes on what is stored now, what is being typed included. Null when the document is gone. */
async function writeBody(
  id: string,
  change: (current: Document) => unknown,
  label: string,
): Promise<{ before: Document; after: Document } | null> {
  await settleDocument(id)
  let before = await api.documents.get(id)
  for (let attempt = 0; before && attempt < ATTEMPTS; attempt++) {
    awaitOwnBody(id)
    const saved = await api.documents.updateBody(id, change(before), before.bodyRev, label)
    if (saved.ok) return { before, after: saved.doc }
    forgetOwnBody(id)
    if (saved.reason === 'missing') return null
    before = saved.current
  }
  if (!before) return null
  throw new Error('Somebody else is writing in it just now.')
}

/** Undone only while nobody has written in it since. */
function recordWriting(label: string, { before, after }: { before: Document; after: Document }) {
  let revision = after.bodyRev
  const put = (body: unknown) => async () => {
    await settleDocument(after.id)
    const saved = await api.documents.updateBody(after.id, body, revision, label)
    if (saved.ok) revision = saved.doc.bodyRev
    else showNotice({ text: `“${after.title}” has been changed since. Its earlier states are in Version history.`, icon: 'info' }, 8000)
  }
  recordUndo({ label, undo: put(before.body), redo: put(after.body) })
}

async function rename({ id, title: before }: Document, title: string) {
  const put = (text: string) => useDocumentsStore.getState().renameById(id, text)
  await put(title)
  recordUndo({ label: `Rename “${before || 'Untitled'}”`, undo: () => put(before), redo: () => put(title) })
}

type Generated = { ok?: boolean; error?: string; needsApiKey?: boolean; body?: unknown; title?: string }
const generationFailed = ({ needsApiKey, error }: Pick<Generated, 'needsApiKey' | 'error'>, withoutKey: string, word: string) =>
  refused(needsApiKey ? `Add an Anthropic API key in Settings to generate ${withoutKey}.` : error || `Could not generate the ${word}.`)

async function fillWidget(
  { id, docType, title, prompt, widgetId }: { id: string; docType: DocType; title: string; prompt: string; widgetId: string },
  { resolvedIds, asked }: ProposalApplyContext,
): Promise<ProposalApplyResult> {
  const word = documentWord(docType)
  const found = await findWidget(widgetId)
  const widget = found?.widget
  if (!widget?.content) return refused('Could not find that work widget to fill.')
  if (widget.kind !== docType) return refused(`That work widget is a ${documentWord(widget.kind)}, not a ${word}.`)
  const read = async () => {
    await settleDocument(widget.content)
    return api.documents.get(widget.content)
  }
  const before = await read()
  if (before && isUnread(before, asked)) return writtenSince(title || widget.title || `The ${word}`)
  const answer = await besideBatch(() => api.documents.generate({ docType, prompt }))
  if (!answer.ok) return generationFailed(answer, 'content', word)
  if ((await read())?.bodyRev !== before?.bodyRev)
    return refused(`The ${word} was changed while the text was being written, so it stays as it is.`)
  const written = await writeBody(widget.content, () => answer.body, 'AI generate')
  if (!written) return refused('Could not find that work widget to fill.')
  recordWriting(`Fill ${word}`, written)
  if (title) await rename(written.before, title)
  resolvedIds.set(id, widget.content)
  asked?.written.set(widget.content, Date.now())
  announce('Filled', word, title || widget.title, widget.content)
  return done(`Filled ${word} "${title || widget.title}" — ${VERSIONS}`)
}

export const documentHandlers: Handlers<'create-document' | 'generate-document' | 'edit-document'> = {
  async 'create-document'({ id, docType, title }, context) {
    const word = documentWord(docType)
    try {
      const document = await useDocumentsStore.getState().createBlank(docType, title)
      recordCreation(document.id, word)
      context.resolvedIds.set(id, document.id)
      await file(document.id, context)
      context.asked?.written.set(document.id, Date.now())
      announce('Created', word, document.title, document.id)
      return done(`Created ${word} "${title}"`)
    } catch (error) {
      return refused(`Could not create the document: ${reasonOf(error)}`)
    }
  },

  async 'generate-document'({ id, docType, title, prompt, widgetId }, context) {
    if (widgetId) return fillWidget({ id, docType, title, prompt, widgetId }, context)
    const { activeTaskId, toFiles } = context
    if (!toFiles && !activeTaskId) return refused('Open a desk first — the generated document needs a canvas.')
    const word = documentWord(docType)
    const made = await besideBatch(() => useDocumentsStore.getState().createWithAI({ docType, prompt }))
    if (!made.ok) return generationFailed(made, 'documents', word)
    recordCreation(made.id, word)
    if (title)
      await useDocumentsStore
        .getState()
        .renameById(made.id, title)
        .catch(() => {})
    await file(made.id, context)
    context.resolvedIds.set(id, made.id)
    context.asked?.written.set(made.id, Date.now())
    if (!toFiles && activeTaskId) await addWidget(activeTaskId, { kind: docType, title, content: made.id }, { width: 640, height: 480 })
    announce('Created', word, title, made.id)
    return done(`Created ${word} "${title}" ${toFiles ? 'in Files' : 'on the desk'}`)
  },

  async 'edit-document'({ documentId, label, title, body, operation = 'append' }, context) {
    const id = resolveRef(documentId, context)
    if (!id) return refused('Edit references a document that was not created in this batch.')
    try {
      await settleDocument(id)
      const document = await api.documents.get(id)
      if (!document) return refused('That document no longer exists.')
      const hasUnread = isUnread(document, context.asked)
      if (body && operation === 'replace' && hasUnread) return writtenSince(label)
      if (document.docType !== 'doc') return refused('AI edits cover written documents for now; use set-cell for sheets.')
      if (body) {
        const change = (current: Document) => {
          const tree = treeOfBody(current.body) ?? emptyTree()
          const added = operation === 'replace' ? rewrittenDocument(body, tree.content as PageNode[]).content : markdownToNodes(body)
          const old = (tree.content ?? []).filter((node, _, all) => all.length > 1 || node.type !== 'paragraph' || node.content?.length)
          return bodyWithTree(current.body, { ...tree, content: joinBlocks(old, added, operation) })
        }
        const written = await writeBody(id, change, 'AI edit')
        if (!written) return refused('That document no longer exists.')
        recordWriting(`Edit “${label}”`, written)
      }
      if (title) await rename(document, title)
      if (!body && !title) return refused('Nothing to change.')
      if (!hasUnread) context.asked?.written.set(id, Date.now())
    } catch (error) {
      return refused(`Could not edit the document: ${reasonOf(error)}`)
    }
    return done(`${operation === 'replace' && body ? 'Rewrote' : 'Updated'} "${label}" — ${VERSIONS}`)
  },
}
