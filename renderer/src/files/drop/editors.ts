// Entries of Files that are dropped into an editor: each is read into forms, the richest first, and the editor takes what it can hold.
import { decodeText } from '../../../../shared/decodeText.ts'
import { parseSeparatedRows } from '../../../../shared/delimitedText.ts'
import { fileKindOf } from '../../../../shared/fileKinds.ts'
import { countCells, MOST_CELLS } from '../../../../shared/grids.ts'
import type { FileRef } from '../../../../shared/interchange/fileDrag.ts'
import { type ClipboardForm, type DocNode, type FormKind, form, markdownTable, tableNode } from '../../../../shared/interchange/forms.ts'
import { mentionAddress } from '../../../../shared/mentions/mentions.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { formsOf } from '../../lib/pastePayload/clipboardForms.ts'
import { treeOfBody } from '../../lib/richText/body.ts'
import { messageOf } from '../store/browser.ts'
import { sizeLabel } from '../store/kinds.ts'

export interface EditorDropTarget {
  /** The document that the editor shows: it cannot hold itself. */
  ownDocumentId?: string
  readOnly?: boolean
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
      lossy?: readonly string[] /** Without it, the first that other editors can read. */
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

class Refusal extends Error {}

async function bytesOf({ entryId, name, sizeBytes = 0 }: FileRef, most: number): Promise<Uint8Array> {
  if (sizeBytes > most) throw new Refusal(`“${name}” is larger than ${sizeLabel(most)}, which is too much for a document.`)
  const read = await api.files.read(entryId)
  if (!read) throw new Refusal(`The contents of “${name}” are not on this device yet.`)
  return read.buffer
}

/** For whatever has no content that an editor could hold. */
const linkTo = (kind: 'document' | 'file' | 'folder', id: string, label: string) =>
  form('link', { href: mentionAddress({ kind, id, taskId: null }), label: label || 'Untitled' })

async function documentForms({ docId = '', docType, name }: FileRef): Promise<ClipboardForm[]> {
  const link = linkTo('document', docId, name)
  if (docType !== 'doc' && docType !== 'sheet') return [link]
  const body = (await api.documents.get(docId))?.body
  if (docType === 'sheet') return [...(await import('./sheetForms.ts')).sheetForms(body), link]
  const nodes = treeOfBody(body)?.content
  return nodes ? [form('docNodes', nodes as DocNode[]), link] : [link]
}

async function formsOfEntry(ref: FileRef, { ownDocumentId, readOnly }: EditorDropTarget): Promise<ClipboardForm[]> {
  const { entryId, kind, name, mimeType, ext = '', docId } = ref
  if (readOnly) throw new Refusal('This document can only be read.')
  if (docId && docId === ownDocumentId) throw new Refusal('A document cannot be put into itself.')
  if (kind === 'folder') return [linkTo('folder', entryId, name)]
  if (kind === 'doc') return documentForms(ref)
  if (fileKindOf(mimeType, ext) === 'image') {
    const bytes = await bytesOf(ref, LARGEST.picture)
    const picture = new File([bytes as BlobPart], name, { type: mimeType ?? '' })
    return formsOf({ text: '', html: '', pictures: [picture] })
  }
  if (TABLE.test(ext)) {
    const found = parseSeparatedRows(decodeText(await bytesOf(ref, LARGEST.text)))
    if (countCells(found) > MOST_CELLS) throw new Refusal('One of its rows is too long for a table.')
    const width = found.reduce((longest, row) => Math.max(longest, row.length), 0)
    const rows = found.map((row) => Array.from({ length: width }, (_, c) => row[c] ?? ''))
    return [
      form('rows', { rows, header: true }),
      form('docNodes', [tableNode({ rows, header: true })]),
      form('markdown', markdownTable(rows)),
    ]
  }
  if (/^\.xls[xm]$/.test(ext)) {
    const read = await api.files.readSheet(entryId)
    if (!read.ok) throw new Refusal(read.reason)
    const { sheetForms } = await import('./sheetForms.ts')
    const sheet = { id: 'dropped', name: read.sheetName, columns: read.body.rows[0] ?? [], ...read.body }
    const shown = sheetForms({ version: 2, sheets: [sheet], activeSheet: 0 }).map((one) => ({
      ...one,
      lossy: [...read.notes, ...(one.lossy ?? [])],
    }))
    return [form('native', read.body, read.notes), ...shown]
  }
  if (TEXT.test(ext) || mimeType?.startsWith('text/')) {
    return formsOf({ text: decodeText(await bytesOf(ref, LARGEST.text)), html: '', pictures: [] })
  }
  if (ext === '.pdf') {
    const page = await api.files.thumbnail(entryId, { size: 1600 })
    if (page)
      return [
        form('image', { src: `data:${page.mimeType};base64,${page.base64}`, alt: name }, ['Only the first page came along, as a picture.']),
      ]
  }
  return [linkTo('file', entryId, name)]
}

function readAnswer(answer: ApplyAnswer): { landed: boolean; reason?: string; lines: readonly string[]; taken?: FormKind | undefined } {
  if (typeof answer !== 'object') return { landed: answer === 'pasted' || answer === true, lines: [] }
  if (answer.ok === false) return { landed: false, reason: answer.reason, lines: [] }
  return { landed: true, lines: [...(answer.notice ? [answer.notice] : []), ...(answer.lossy ?? [])], taken: answer.taken }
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
      const { landed, reason, lines, taken } = readAnswer(await apply(forms, ref))
      const used = forms.find(({ kind }) => (taken ? kind === taken : kind !== 'native'))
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
