// Reads what a paste or a drop brings into forms, the richest first.
import { isNumeric } from '../../../../shared/interchange/cells/look.ts'
import {
  type ClipboardForm,
  type ClipboardOffer,
  type DocNode,
  form,
  markdownTableOfTexts,
  normaliseLines,
  paragraphNode,
  type RowsForm,
  sniffSvgSize,
  tableNode,
} from '../../../../shared/interchange/forms.ts'
import { guessHeaderRow, looksTabular, splitTextRows } from '../../../../shared/interchange/textRows.ts'
import type { CellFormat, Merge } from '../../../../shared/sheets/body.ts'
import { dataAddressOf } from '../link/dataAddressOf.ts'
import { bracketNotes, notesIn, readOfficeMarkup } from '../richText/officeMarkup.ts'
import { looksOfCell } from './cellLooks.ts'
import { copiedDrawingIn } from './copiedDrawing.ts'
import { ELEMENTS_TYPE, OWN_TYPES, type OwnTexts } from './ownTypes.ts'

/** What the event held; read at once, since the browser empties it when the event is over. */
export interface ClipboardInput {
  text: string
  html: string
  pictures: readonly File[]
  /** Elements of a slide or a laid-out page, as those editors exchange them. */
  elements?: string
  own?: OwnTexts
}

function ownTextsOf(data: DataTransfer | null): OwnTexts {
  const found: OwnTexts = Object.fromEntries(
    Object.entries(OWN_TYPES).flatMap(([form, type]) => (data?.types.includes(type) ? [[form, data.getData(type)]] : [])),
  )
  const drawing = data && !found.drawing ? copiedDrawingIn(data) : ''
  return drawing ? { ...found, drawing } : found
}
export const isOwnCopy = ({ own = {} }: ClipboardInput): boolean => Object.values(own).some(Boolean)
/** Shapes, widgets and their like: their plain forms hold only a part of what was copied. */
export const isDrawnCopy = ({ drawing, design, elements, diagram, widgets }: OwnTexts = {}): boolean =>
  !!(drawing || design || elements || diagram || widgets)

export const inputOf = (data: DataTransfer | null): ClipboardInput => ({
  text: data?.getData('text/plain') ?? '',
  html: data?.getData('text/html') ?? '',
  pictures: [...(data?.files ?? [])].filter(({ type }) => type.startsWith('image/')),
  elements: data?.getData(ELEMENTS_TYPE) ?? '',
  own: ownTextsOf(data),
})

/** Markup that is only a picture: copying one on a page brings its address along. */
function hasWords(html: string): boolean {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const element of body.querySelectorAll('style, script, title')) element.remove()
  return !!body.textContent?.trim()
}

/** Beyond that the texts have to do. */
const MOST_LOOKED_AT = 2_000_000

const BLOCKS = 'p, div, li, ul, ol, pre, blockquote, h1, h2, h3, h4, h5, h6'
const isBreak = (node: ChildNode | null) => node?.nodeType === Node.TEXT_NODE && !!node.textContent?.includes('\n')
const endsInWords = (node: ChildNode | null) => node?.nodeType !== Node.COMMENT_NODE && /\S[^\S\n]*$/.test(node?.textContent ?? '')

/** What its cells show, each in its own column. */
export function readTable(table: HTMLTableElement, hasLooks = false) {
  const rows: string[][] = []
  const formats: Record<string, CellFormat> = {}
  const merges: Merge[] = []
  for (const [index, row] of [...table.rows].entries()) {
    const cells = rows[index] ?? []
    rows[index] = cells
    let column = 0
    for (const cell of row.cells) {
      while (cells[column] !== undefined) column++
      for (const line of cell.querySelectorAll('br')) line.replaceWith('\n')
      // Two paragraphs with a figure each are no third figure. The first line often stands in none.
      for (const block of cell.querySelectorAll(BLOCKS)) {
        if (endsInWords(block.previousSibling)) block.before('\n')
        if (block.nextElementSibling && !isBreak(block.nextSibling)) block.after('\n')
      }
      const text = (cell.textContent ?? '').replace(/[^\S\n]+/g, ' ').trim()
      const height = Math.min(cell.rowSpan || 1, table.rows.length - index)
      const looks = hasLooks ? looksOfCell(cell) : null
      if (looks) formats[`${index},${column}`] = looks
      if (height > 1 || cell.colSpan > 1) merges.push({ r1: index, c1: column, r2: index + height - 1, c2: column + cell.colSpan - 1 })
      // A merged cell keeps its text in its first place and leaves the others empty.
      for (let down = 0; down < height; down++) {
        const at = rows[index + down] ?? []
        rows[index + down] = at
        for (let across = 0; across < cell.colSpan; across++) at[column + across] = down || across ? '' : text
      }
    }
  }
  return { rows: rows.map((row) => Array.from(row, (cell) => cell ?? '')), formats, merges }
}

/** The footnotes of a table become its last rows, and figures stay figures. */
function settleNotes(body: HTMLElement, table: HTMLTableElement): void {
  bracketNotes(body)
  for (const { mark, note } of notesIn(body)) {
    const cell = mark.closest('td, th')
    if (!cell || !table.contains(cell)) continue
    if (!table.contains(note)) table.insertRow().insertCell().append(note)
    if (isNumeric((cell.textContent ?? '').replace(mark.textContent ?? '', ''))) mark.remove()
  }
}

function tableIn(html: string): RowsForm | null {
  if (!/<table/i.test(html)) return null
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const table = body.querySelector('table')
  if (!table) return null
  for (const element of body.querySelectorAll('style, script, title')) element.remove()
  settleNotes(body, table)
  const { rows, formats, merges } = readTable(table, html.length < MOST_LOOKED_AT)
  const filled = rows.filter((row) => row.length)
  if (!filled.length) return null
  const header = !!table.rows[0]?.querySelector('th') || guessHeaderRow(filled)
  // Words around the table would be lost if the table stood for the whole.
  const around = (body.textContent ?? '').replace(/\s/g, '').length - (table.textContent ?? '').replace(/\s/g, '').length
  if (around) return null
  const looks = { ...(Object.keys(formats).length && { formats }), ...(merges.length && { merges }) }
  // A row without cells is left out, and all below it stand elsewhere than they did.
  return { rows: filled, header, ...(Object.keys(looks).length && filled.length === rows.length && { looks }) }
}

const readImage = (file: File): Promise<{ width: number; height: number } | null> =>
  createImageBitmap(file).then(
    (bitmap) => {
      const { width, height } = bitmap
      bitmap.close()
      return { width, height }
    },
    () => null,
  )

/** `htmlToNodes` brings the editor along, so it is loaded with the first markup. */
const htmlToNodes = async (html: string): Promise<DocNode[]> => (await import('./htmlNodes.ts')).htmlToNodes(html)

/** What was copied, whether in one of our own editors, on a page or in another program. */
export async function offerOf(input: ClipboardInput): Promise<ClipboardOffer> {
  const { own = {} } = input
  const found = Object.values(own).some(Boolean) ? await (await import('./ownForms.ts')).readOwnOffer(own) : null
  return found ?? { forms: await plainFormsOf(input) }
}
export const formsOf = async (input: ClipboardInput): Promise<ClipboardForm[]> => [...(await offerOf(input)).forms]

async function plainFormsOf({ text, html, pictures }: ClipboardInput): Promise<ClipboardForm[]> {
  const forms: ClipboardForm[] = []
  const [picture] = pictures
  // Spreadsheets and editors add a picture of what was copied: where there are words, they are meant.
  if (picture && !text.trim() && (!html || !hasWords(html))) {
    const src = await dataAddressOf(picture).catch(() => null)
    if (src) return [form('image', { src, alt: '', ...(await readImage(picture)) })]
  }
  const trimmed = text.trim()
  if (/^(?:<\?xml[^>]*\?>\s*)?<svg[\s>][\s\S]*<\/svg>$/i.test(trimmed)) {
    const { w, h } = sniffSvgSize(trimmed)
    forms.push(form('svg', { svg: trimmed, width: w, height: h, vector: true, app: 'the app it came from' }))
  }
  const table = html ? tableIn(html) : null
  if (table) forms.push(form('rows', table))
  else if (html.trim()) {
    const nodes = await htmlToNodes(readOfficeMarkup(html, false)).catch(() => [])
    if (nodes.length) forms.push(form('docNodes', nodes))
  }
  if (!trimmed) return forms
  const isTabular = looksTabular(text)
  if (isTabular && !forms.some(({ kind }) => kind === 'rows' || kind === 'docNodes')) {
    const rows = splitTextRows(text)
    forms.push(form('rows', { rows, header: guessHeaderRow(rows) }))
  }
  const lines = normaliseLines(text)
  if (!forms.some(({ kind }) => kind === 'docNodes' || kind === 'rows')) forms.push(form('docNodes', lines.split('\n').map(paragraphNode)))
  return [...forms, form('text', lines)]
}

/** Lets a grid that came as text lead, and stand for the tables made from it. */
export function preferRowsForms(forms: readonly ClipboardForm[]): ClipboardForm[] {
  const lead = forms.find(({ kind }) => kind !== 'native')
  const rows = forms.find((one) => one.kind === 'rows')
  // What our own editors offer is in its best order already.
  if (forms.some(({ kind }) => kind === 'native')) return [...forms]
  if (!rows || (lead?.kind !== 'text' && lead?.kind !== 'rows')) return [...forms]
  const rest = forms.filter(({ kind }) => !['rows', 'docNodes', 'markdown'].includes(kind))
  const { value, lossy } = rows
  return [rows, form('docNodes', [tableNode(value)], lossy), form('markdown', markdownTableOfTexts(value.rows), lossy), ...rest]
}
