// The words of office files. Foreign files may claim or unpack to anything, so this runs in a process that can be ended.
import { read, utils } from '@e965/xlsx'
import { packAgain, Refusal, unpack } from './unpack.ts'
import { plainTextOf, tablesOf } from './workbook/plainText.ts'

const MOST_SHEETS = 8
const MOST_ROWS = 5000
const MOST_COLUMNS = 200
export const MOST_TEXT = 12_000

const SIGNS: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const withSigns = (text: string): string =>
  text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w{2,4}));/gi, (whole, hex?: string, decimal?: string, name?: string) => {
    if (name) return SIGNS[name] ?? whole
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : ''
  })

/** Paragraphs with an empty line between them. Deleted passages under review are no text of the document. */
function wordText(bytes: Uint8Array, most: number): string {
  const xml = unpack(bytes, (name) => name === 'word/document.xml')['word/document.xml']
  if (!xml) throw new Refusal('it is no Word document')
  const parts: string[] = []
  let length = 0
  for (const [, text, sign] of new TextDecoder()
    .decode(xml)
    .matchAll(/<w:t(?:\s[^>]*)?>([^<]*)<\/w:t>|<(w:tab|w:br|w:cr|\/w:p)(?:\s[^>]*)?\/?>/g)) {
    const part = text !== undefined ? withSigns(text) : sign === 'w:tab' ? '\t' : sign === '/w:p' ? '\n\n' : '\n'
    parts.push(part)
    length += part.length
    if (length > 2 * most) break
  }
  return parts.join('').replace(/\n{3,}/g, '\n\n')
}

const plainRows = (rows: readonly string[][]): string =>
  rows
    .slice(0, MOST_ROWS)
    .map((row) => row.slice(0, MOST_COLUMNS).join('\t').trimEnd())
    .join('\n')

function workbookText(bytes: Uint8Array): string {
  const plain = plainTextOf(bytes, 'xls')
  if (plain !== undefined) return tablesOf(plain).tables.slice(0, MOST_SHEETS).map(plainRows).join('\n\n')
  // The library unpacks whatever a file claims to hold: the sizes are looked at first.
  const isArchive = bytes[0] === 0x50 && bytes[1] === 0x4b
  const admitted = isArchive ? packAgain(unpack(bytes, (name) => /\.(xml|rels|bin)$/i.test(name))) : bytes
  const book = read(admitted, { type: 'array', dense: true, sheetRows: MOST_ROWS })
  return book.SheetNames.slice(0, MOST_SHEETS)
    .flatMap((name) => {
      const sheet = book.Sheets[name]
      // One far cell would fill every row up to it with commas.
      if (sheet?.['!ref']) {
        const range = utils.decode_range(sheet['!ref'])
        sheet['!ref'] = utils.encode_range(range.s, { r: range.e.r, c: Math.min(range.e.c, range.s.c + MOST_COLUMNS - 1) })
      }
      const text = sheet ? utils.sheet_to_csv(sheet, { blankrows: false }).trim() : ''
      return text.replaceAll(',', '').trim() ? [`# ${name}\n${text}`] : []
    })
    .join('\n\n')
}

const READERS: Readonly<Record<string, (bytes: Uint8Array, most: number) => string>> = {
  docx: wordText,
  xlsx: workbookText,
  xls: workbookText,
}

export function officeText(bytes: Uint8Array, kind: string, most = MOST_TEXT): string {
  const reader = READERS[kind]
  if (!reader) throw new Error(`there is no reader for ${kind}`)
  return reader(bytes, most).trim().slice(0, most)
}
