// Entries of Files that are dropped into an editor: each is read into forms, the richest first, and the editor takes what it can hold.
import { decodeText } from '../../../../shared/decodeText.ts'
import { parseDelimitedText, parseSeparatedRows } from '../../../../shared/delimitedText.ts'
import { fileKindOf } from '../../../../shared/fileKinds.ts'
import { countCells, MOST_CELLS } from '../../../../shared/grids.ts'
import type { FileRef } from '../../../../shared/interchange/fileDrag.ts'
import {
  type ClipboardForm,
  type DocNode,
  type FormKind,
  form,
  markdownTableOfTexts,
  normaliseLines,
  paragraphNode,
  sniffSvgSize,
  tableNode,
} from '../../../../shared/interchange/forms.ts'
import { guessHeaderRow } from '../../../../shared/interchange/textRows.ts'
import { mentionAddress } from '../../../../shared/mentions/mentions.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { formsOf } from '../../lib/pastePayload/clipboardForms.ts'
import { messageOf } from '../store/browser.ts'
import { sizeLabel } from '../store/kinds.ts'

export interface EditorDropTarget {
  /** The document that the editor shows: it cannot hold itself. */
  ownDocumentId?: string
  readOnly?: boolean
  /** A text can hold a link to what was dropped; cells and slides take only its content. */
  holdsLinks?: boolean
  /** The Alt key was held: the content of a document, the link to a file. */
  alt?: boolean
}
export type ApplyAnswer =
  | 'pasted'
  | 'refused'
  | 'nothing'
  | boolean
  | {
      ok?: boolean
      reason?: string
      notice?: string
      /** All that was lost; without it what the form that was taken says. */
      lossy?: readonly string[]
      /** Without it, the first that other editors can read. */
      taken?: FormKind
    }
export interface EditorDrop {
  outcomes: { ref: FileRef; landed: boolean; reason?: string; lines: readonly string[] }[]
  notice: string | null
}

const MB = 1024 * 1024
const LARGEST = { text: 2 * MB, picture: 20 * MB, pdf: 40 * MB }
const TEXT = /^\.(txt|md|markdown|log|json|html?|css|js|ts|xml|ya?ml)$/
const TABLE = /^\.(csv|tsv)$/
const TABLE_TYPE = /^text\/(?:csv|tab-separated-values)$/

class Refusal extends Error {
  /** There is something to lead to, though it could not be read. */
  readonly keepsLink: boolean
  constructor(message: string, keepsLink = false) {
    super(message)
    this.keepsLink = keepsLink
  }
}

async function bytesOf({ entryId, name, sizeBytes = 0 }: FileRef, most: number): Promise<Uint8Array> {
  if (sizeBytes > most) throw new Refusal(`“${name}” is larger than ${sizeLabel(most)}, which is too much to take in here.`, true)
  const read = await api.files.read(entryId)
  if (!read) throw new Refusal(`The contents of “${name}” are not on this device yet.`, true)
  return read.buffer
}

/** For whatever has no content that an editor could hold. */
const linkTo = (kind: 'document' | 'file' | 'folder', id: string, label: string) =>
  form('link', { href: mentionAddress({ kind, id, taskId: null }), label: label || 'Untitled' })

/** The whole document as a piece of content, the first sheet, slide or page of it. */
async function documentForms(
  { docId = '', docType, name }: FileRef,
  { holdsLinks, alt }: EditorDropTarget,
): Promise<readonly ClipboardForm[]> {
  const link = linkTo('document', docId, name)
  // Where a link can stand it is what is meant; the content comes when it is asked for.
  if (holdsLinks && !alt && docType !== 'widget') return [link]
  if (docType === 'widget') {
    const file = await api.widgetFiles.get(docId)
    const { formsForBody } = await import('../../../../shared/interchange/offers/formsOfBody.ts')
    const { kind: widgetKind = '', content = '', title = '', color = null } = file ?? {}
    const forms = file ? formsForBody({ kind: 'widget', widgetKind, title, content, width: 360, height: 280, color }) : []
    return [...forms, link]
  }
  const document = await api.documents.get(docId)
  if (!document) return [link]
  const { snippetBodyFromDocument } = await import('../../../../shared/snippets/ofDocument.ts')
  const { body, lossy } = snippetBodyFromDocument(document)
  if (!body) return [link]
  if (body.kind === 'sheet') {
    // Its other sheets may be what its formulas read.
    const shown = (await import('./sheetForms.ts')).sheetForms(document.body)
    const { cellsTable } = await import('../../../../shared/interchange/cells/look.ts')
    const table = shown.find((one) => one.kind === 'rows')
    const withLooks = table && form('docNodes', [cellsTable({ ...table.value, body })], table.lossy)
    return [form('native', body, lossy), ...shown.map((one) => (one.kind === 'docNodes' && withLooks) || one), link]
  }
  const { offerOfBody } = await import('../../lib/pastePayload/offerOfBody.ts')
  return [...(await offerOfBody(body, lossy)).forms, link]
}

const MARKDOWN = /^\.(?:md|markdown)$/
const trimEnd = (text: string) => normaliseLines(text).trimEnd()

async function textForms({ ext = '', mimeType = '' }: FileRef, text: string): Promise<readonly ClipboardForm[]> {
  if (MARKDOWN.test(ext) || mimeType === 'text/markdown') {
    const { docForms } = await import('../../../../shared/interchange/offers/docForms.ts')
    const { markdownToNodes } = await import('../../../../shared/markdown/markdownToPage.ts')
    return docForms(markdownToNodes(text) as DocNode[]).map((one) => (one.kind === 'markdown' ? form('markdown', trimEnd(text)) : one))
  }
  const own = trimEnd(text)
  if (ext === '.json' || mimeType === 'application/json') {
    const block: DocNode = { type: 'codeBlock', attrs: { language: 'json' }, ...(own && { content: [{ type: 'text', text: own }] }) }
    return [form('docNodes', [block]), form('markdown', `\`\`\`json\n${own}\n\`\`\``), form('text', own)]
  }
  const lines = own.split('\n')
  return [form('docNodes', lines.map(paragraphNode)), form('text', own), form('rows', { rows: lines.map((line) => [line]), header: false })]
}

function cellsOf({ ext = '', mimeType = '' }: FileRef, text: string): ClipboardForm[] {
  const isTabbed = ext === '.tsv' || mimeType === 'text/tab-separated-values'
  const found = isTabbed ? parseDelimitedText(text, '\t') : parseSeparatedRows(text, MOST_CELLS)
  if (countCells(found) > MOST_CELLS) throw new Refusal('One of its rows is too long for a table.')
  const width = found.reduce((longest, row) => Math.max(longest, row.length), 0)
  const rows = found.map((row) => Array.from({ length: width }, (_, c) => row[c] ?? ''))
  const table = { rows, header: guessHeaderRow(rows) }
  return [
    form('rows', table),
    form('docNodes', [tableNode(table)]),
    form('markdown', markdownTableOfTexts(rows)),
    form('text', trimEnd(text)),
  ]
}

async function formsOfEntry(ref: FileRef, target: EditorDropTarget): Promise<readonly ClipboardForm[]> {
  const { entryId, kind, name, mimeType, ext = '', docId } = ref
  const { ownDocumentId, readOnly, holdsLinks, alt } = target
  if (readOnly) throw new Refusal('This document can only be read.')
  if (docId && docId === ownDocumentId) throw new Refusal('A document cannot be put into itself.')
  if (kind === 'folder') return [linkTo('folder', entryId, name)]
  if (kind === 'doc') return documentForms(ref, target)
  const link = linkTo('file', entryId, name)
  if (holdsLinks && alt) return [link]
  try {
    return await contentForms(ref, link)
  } catch (fault) {
    // A place for links keeps at least the way to the file.
    if (!(fault instanceof Refusal) || !holdsLinks || !fault.keepsLink) throw fault
    return [{ ...link, lossy: [fault.message] }]
  }

  async function contentForms(file: FileRef, otherwise: ClipboardForm): Promise<readonly ClipboardForm[]> {
    if (ext === '.svg' || mimeType === 'image/svg+xml') {
      const svg = decodeText(await bytesOf(file, LARGEST.picture))
      const { w, h } = sniffSvgSize(svg)
      return [form('svg', { svg, width: w, height: h, vector: true, app: 'the original file' })]
    }
    if (fileKindOf(mimeType, ext) === 'image') {
      const bytes = await bytesOf(file, LARGEST.picture)
      return formsOf({ text: '', html: '', pictures: [new File([bytes as BlobPart], name, { type: mimeType ?? '' })] })
    }
    if (TABLE.test(ext) || TABLE_TYPE.test(mimeType ?? '')) return cellsOf(file, decodeText(await bytesOf(file, LARGEST.text)))
    if (/^\.xls[xm]$/.test(ext)) {
      const read = await api.files.readSheet(entryId)
      if (!read.ok) throw new Refusal(read.reason, read.code === 'too-large' || read.code === 'bytes')
      const { sheetForms } = await import('./sheetForms.ts')
      const sheet = { id: 'dropped', name: read.sheetName, columns: read.body.rows[0] ?? [], ...read.body }
      const shown = sheetForms({ version: 2, sheets: [sheet], activeSheet: 0 }).map((one) => ({
        ...one,
        lossy: [...read.notes, ...(one.lossy ?? [])],
      }))
      return [form('native', read.body, read.notes), ...shown]
    }
    if (TEXT.test(ext) || mimeType?.startsWith('text/')) return textForms(file, decodeText(await bytesOf(file, LARGEST.text)))
    if (ext === '.pdf') {
      const page = await api.files.thumbnail(entryId, { size: 1600, isNeeded: true })
      const src = page && `data:${page.mimeType};base64,${page.base64}`
      if (src) return [form('image', { src, alt: name }, ['Only the first page came along, as a picture.'])]
    }
    return [otherwise]
  }
}

function readAnswer(answer: ApplyAnswer): {
  landed: boolean
  reason?: string
  lines: readonly string[]
  taken?: FormKind | undefined
  told?: boolean
} {
  if (typeof answer !== 'object') return { landed: answer === 'pasted' || answer === true, lines: [] }
  if (answer.ok === false) return { landed: false, reason: answer.reason, lines: [] }
  const { notice, lossy, taken } = answer
  return { landed: true, lines: [...(notice ? [notice] : []), ...(lossy ?? [])], taken, told: lossy !== undefined }
}

/** `apply` is the editor's own paste. Nothing is thrown: what did not work is in the answer and in one notice. */
export async function applyDroppedItems(
  refs: readonly FileRef[],
  target: EditorDropTarget,
  apply: (forms: readonly ClipboardForm[], ref: FileRef) => ApplyAnswer | Promise<ApplyAnswer>,
): Promise<EditorDrop> {
  const outcomes: EditorDrop['outcomes'] = []
  for (const ref of refs) {
    try {
      const forms = await formsOfEntry(ref, target)
      const { landed, reason, lines, taken, told } = readAnswer(await apply(forms, ref))
      const used = told ? undefined : forms.find(({ kind }) => (taken ? kind === taken : kind !== 'native'))
      outcomes.push({
        ref,
        landed,
        lines: landed ? [...(used?.lossy ?? []), ...lines] : [],
        ...(!landed && { reason: reason ?? 'Nothing that was dropped can go here.' }),
      })
    } catch (error) {
      const reason = error instanceof Refusal ? error.message : `“${ref.name}” could not be read: ${messageOf(error)}`
      outcomes.push({ ref, landed: false, reason, lines: [] })
    }
  }
  const told = [...new Set(outcomes.flatMap(({ reason, lines }) => (reason ? [reason] : lines)))]
  const notice = told.slice(0, 3).join(' ') || null
  if (notice) showNotice({ text: notice, icon: outcomes.every(({ landed }) => landed) ? 'info' : 'warning' }, 10_000)
  return { outcomes, notice }
}
