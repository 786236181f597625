// A document's words for answers and indexes: longer than what a prompt about its desk gets, without tab names and drawings.
import { cellsLine, docBodyToText, tabsOf } from '../../../shared/contentText/documentText.ts'
import { widgetFileBodyToText } from '../../../shared/contentText/widgetText.ts'
import { isObject } from '../../../shared/records/common.ts'
import { mainWidgetResolvers } from './resolvers.ts'
import { MOST_ROWS } from './shortDocument.ts'

export const DOC_TEXT_CAP = 48_000

/** How far a document is read. */
export interface Reach {
  chars: number
  /** Of each tab of a sheet. */
  rows: number
  /** For whoever can make something of formulas, with what they give, and of the signs of footnotes. */
  formulas?: boolean
}
const USUAL: Reach = { chars: DOC_TEXT_CAP, rows: MOST_ROWS }
export const WITH_FORMULAS: Reach = { ...USUAL, formulas: true }

let engine: typeof import('../../../shared/sheets/withResults.ts') | null = null
/** Before texts are read with formulas: the start of the core doesn't wait for what calculates them. */
export async function loadFormulas(): Promise<void> {
  engine ??= await import('../../../shared/sheets/withResults.ts')
}

/** For the search, which is asked for a word of the last chapter too. */
export const FAR: Reach = { chars: 600_000, rows: 5000 }

type Fields = Record<string, unknown>
const objects = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isObject) : [])

function collectTiptapText(node: unknown, signOf: (note: string) => string): string {
  if (!isObject(node)) return ''
  if (typeof node.text === 'string') return node.text
  if (node.type === 'footnote') return signOf(isObject(node.attrs) ? String(node.attrs.text ?? '') : '')
  if (node.type === 'hardBreak') return '\n'
  const isLine = node.type === 'paragraph' || node.type === 'heading'
  const text = objects(node.content)
    .map((child) => collectTiptapText(child, signOf))
    .join(isLine ? '' : ' ')
  return isLine ? `${text}\n` : text
}

function sheetText(body: Fields, reach: Reach): string {
  const said = (cell: unknown) => (typeof cell === 'string' && cell.trimStart().startsWith('=') ? '' : cell)
  const line = (row: unknown) => cellsLine(reach.formulas || !Array.isArray(row) ? row : row.map(said))
  // Of a long sheet only the first rows were read: a total over them would be wrong.
  const isWhole = tabsOf(body).every(({ rows }) => !Array.isArray(rows) || rows.length < MOST_ROWS)
  return tabsOf(reach.formulas && isWhole && engine ? { ...engine.sheetWithResults(body) } : body)
    .flatMap(({ columns, rows }) => [columns, ...(Array.isArray(rows) ? rows : []).slice(0, reach.rows)].flatMap(line))
    .join('\n')
}

/** Footnotes stand below the text, so that both are found as they were written. */
function writtenText(body: Fields, { formulas: hasSigns }: Reach): string {
  const notes: string[] = []
  const text = collectTiptapText(body.doc ?? body, (words) => {
    notes.push(words)
    return hasSigns ? `[^${notes.length}]` : ''
  })
  return [text.trimEnd(), ...notes.map((words, at) => (hasSigns ? `[^${at + 1}]: ${words}` : words))].join('\n')
}

const READERS: Readonly<Record<string, (body: Fields, reach: Reach) => string>> = {
  doc: writtenText,
  sheet: sheetText,
  slides: (body, { chars }) => docBodyToText('slides', body, {}, chars),
  widget: (body) => widgetFileBodyToText(body, '', mainWidgetResolvers()),
  map: (body) => docBodyToText('map', body),
  design: (body) => docBodyToText('design', body),
}

export function extractDocText(docType: string, body: unknown, reach = USUAL): string {
  const read = Object.hasOwn(READERS, docType) ? READERS[docType] : undefined
  try {
    return read && isObject(body) ? read(body, reach).trim().slice(0, reach.chars) : ''
  } catch (error) {
    console.error('[knowledge] a document could not be read:', error)
    return ''
  }
}
