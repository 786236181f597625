// A spreadsheet as a workbook file, and one of its tabs as comma-separated text.
import ExcelJS, { type Cell, type Worksheet } from 'exceljs'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { formatCellValue } from '../../../shared/interchange/cells/formatCellValue.ts'
import { cellKey, formatRange, MAX_ROWS, parseRange, sheetPrefix } from '../../../shared/sheets/address.ts'
import type { CellFormat, Sheet, SheetBody } from '../../../shared/sheets/body.ts'
import { Calculator } from '../../../shared/sheets/engine/calculator.ts'
import { parseNamedReference } from '../../../shared/sheets/language/parse.ts'
import { renameInFormulas } from '../../../shared/sheets/language/rewrite.ts'
import { readWrittenAmount } from '../../../shared/sheets/numbers.ts'
import { collapsed } from '../../../shared/sheets/structure.ts'
import { xmlText } from '../ooxml.ts'
import { Choices, condRuleModel, validationModel } from './rules.ts'
import { type CellContent, CHOICES, contentOf, hexToArgb, tabNames, toExcelNumFmt } from './values.ts'
import { escaped, Looks, readyRows, type WriteRows } from './writeCells.ts'

const FONT = { name: 'Calibri', size: 11 }
/** In characters, as files count: that of a column whose width nobody changed. */
const COLUMN_WIDTH = 100 / 7

function applyStyle(cell: Cell, { bold, italic, underline, color, bg, fontFamily, align, numFmt }: CellFormat): void {
  const [ink, ground] = [hexToArgb(color), hexToArgb(bg)]
  const own = {
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline }),
    ...(ink && { color: { argb: ink } }),
  }
  // A font without a name and a size is another one in each program.
  if (fontFamily || Object.keys(own).length) cell.font = { ...FONT, ...own, ...(fontFamily && { name: xmlText(fontFamily) }) }
  if (ground) cell.fill = { type: 'pattern', pattern: 'solid', fgColor: { argb: ground } }
  if (align) cell.alignment = { horizontal: align }
  const code = toExcelNumFmt(numFmt)
  if (code) cell.numFmt = code
}

/** Far below whatever people write, each look once: from there it is known under which number the file has it. */
const SAMPLES = MAX_ROWS

function addSamples(target: Worksheet, looks: Looks): void {
  looks.all.forEach(({ format, code, wraps }, index) => {
    const cell = target.getCell(SAMPLES - index, 1)
    if (code) cell.numFmt = code
    if (format) applyStyle(cell, format)
    if (wraps) cell.alignment = { ...cell.alignment, wrapText: true }
    // A day among amounts is still one, as is a time of day among days.
    if (code && (format?.numFmt?.kind === 'date' || !/^0+$/.test(code))) cell.numFmt = code
  })
}

/** The tab as it was written, with its own cells in place of the samples. */
function withRows(tab: string, write: WriteRows): string {
  const styles = new Map<number, number>()
  for (const [, row, style] of tab.matchAll(/<c r="A(\d+)" s="(\d+)"/g)) styles.set(SAMPLES - Number(row) + 1, Number(style))
  const rows = write((look) => styles.get(look) ?? 0)
  const start = tab.indexOf('<sheetData')
  const end = tab.indexOf('</sheetData>')
  const after = end < 0 ? tab.indexOf('>', start) + 1 : end + '</sheetData>'.length
  return `${tab.slice(0, start).replace(/<dimension[^>]*\/>/, '')}<sheetData>${rows}</sheetData>${tab.slice(after)}`
}

/** The whole list is given at once: for a column of a million cells, a rule of their own each would never end. */
interface Validations {
  dataValidations: { add(range: string, model: object): void }
}

function fillTab(target: Worksheet, sheet: Sheet, looks: Looks, choices: Choices): void {
  addSamples(target, looks)
  for (const [c, width] of Object.entries(sheet.colWidths ?? {})) {
    if (width) target.getColumn(Number(c) + 1).width = Math.max(2, Math.round(width / 7))
  }
  for (const c of collapsed(sheet.colGroups)) {
    const column = target.getColumn(c + 1)
    column.hidden = true
    column.width ??= COLUMN_WIDTH
  }
  const { rows = 0, cols = 0 } = sheet.freeze ?? {}
  if (rows > 0 || cols > 0) target.views = [{ state: 'frozen', xSplit: cols, ySplit: rows }]
  for (const { r1, c1, r2, c2 } of sheet.merges ?? []) {
    try {
      target.mergeCells(r1 + 1, c1 + 1, r2 + 1, c2 + 1)
    } catch {
      // It overlaps another one.
    }
  }
  for (const rule of sheet.validations ?? []) {
    const model = parseRange(rule.range) && validationModel(rule, choices)
    if (model) (target as unknown as Validations).dataValidations.add(rule.range, model)
  }
  for (const [index, rule] of (sheet.condRules ?? []).entries()) {
    const model = parseRange(rule.range) && condRuleModel(rule, index + 1)
    if (model) target.addConditionalFormatting({ ref: rule.range, rules: [model] })
  }
}

/** As workbooks write a place: with its tab, and fixed. */
function fixedRange(text: string, first: string): string | null {
  const place = parseNamedReference(text)
  if (!place) return null
  const rect = place.kind === 'ref' ? { r1: place.r, c1: place.c, r2: place.r, c2: place.c } : place
  return sheetPrefix(place.sheet ?? first) + formatRange(rect).replace(/([A-Z]+)(\d+)/g, '$$$1$$$2')
}

/** The library would leave tabs such as "Q1" without their quotes, and other programs take that for damage. */
function namesXml(names: Readonly<Record<string, string>>, first: string): string {
  const written = Object.entries(names).flatMap(([name, text]) => {
    const range = fixedRange(text, first)
    return range ? `<definedName name="${escaped(xmlText(name))}">${escaped(xmlText(range))}</definedName>` : []
  })
  return written.length ? `<definedNames>${written.join('')}</definedNames>` : ''
}

export async function writeWorkbook(given: SheetBody): Promise<Uint8Array> {
  const names = tabNames(given.sheets.map(({ name }) => name))
  let body = given
  given.sheets.forEach(({ name }, index) => {
    const own = names[index] ?? name
    if (own !== name) body = renameInFormulas(body, name, own)
  })
  const workbook = new ExcelJS.Workbook()
  workbook.creator = 'OmbrixDesk'
  // No results are stored with the formulas.
  workbook.calcProperties.fullCalcOnLoad = true
  const looks = body.sheets.map(() => new Looks())
  const choicesTab = tabNames([...names, CHOICES]).at(-1) ?? CHOICES
  const choices = new Choices(choicesTab)
  let calculator: Calculator | undefined
  const written = body.sheets.map((sheet, index) =>
    readyRows(sheet, looks[index] as Looks, (r, c) => {
      calculator ??= new Calculator(body)
      return calculator.text(index, r, c)
    }),
  )
  body.sheets.forEach((sheet, index) => {
    fillTab(workbook.addWorksheet(names[index], { properties: { defaultColWidth: COLUMN_WIDTH } }), sheet, looks[index] as Looks, choices)
  })
  if (choices.columns.length) {
    const hidden = workbook.addWorksheet(choicesTab, { state: 'veryHidden' })
    for (const [index, texts] of choices.columns.entries()) hidden.getColumn(index + 1).values = texts
  }
  const parts = unzipSync(new Uint8Array(await workbook.xlsx.writeBuffer({ zip: { compression: 'STORE' } } as object)))
  written.forEach((write, index) => {
    const name = `xl/worksheets/sheet${index + 1}.xml`
    parts[name] = strToU8(withRows(strFromU8(parts[name] ?? new Uint8Array()), write))
  })
  const book = 'xl/workbook.xml'
  const ranges = namesXml(body.names ?? {}, names[0] ?? '')
  parts[book] = strToU8(strFromU8(parts[book] ?? new Uint8Array()).replace('</sheets>', (end) => end + ranges))
  return zipSync(parts, { level: 3 })
}

/** Calls a function or, with a bar, another program: some programs run a text with one of these signs before it. */
const COMMAND = /^\s*[+\-@].*(?:\||[a-z][\w.]*\()/is
/** What is a formula only elsewhere must stay a text there too. */
const harmless = (text: string, content: CellContent): string =>
  content && 'text' in content && (/^\s*=/.test(text) || COMMAND.test(text)) ? `'${text}` : text

const quoted = (field: string) => (/[",\n\r]/.test(field) ? `"${field.replaceAll('"', '""')}"` : field)

/** The most usual spreadsheet program tells by it that "ü" is one letter. */
const BYTE_ORDER_MARK = '\ufeff'

/** Formulas as they were typed, numbers as they are shown. */
export function writeCsv({ sheets, activeSheet }: SheetBody): string {
  const { rows, formats = {} } = sheets[activeSheet] ?? sheets[0] ?? { rows: [] }
  const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
  const lines = rows
    .map((row, r) => {
      const fields = Array.from({ length: width }, (_, c) => {
        const text = row[c] ?? ''
        const format = formats[cellKey(r, c)]
        const content = contentOf(text, format)
        const isAmount = (content && 'number' in content) || readWrittenAmount(text) !== undefined
        // Days have one form for all programs, and what is no day among them, such as how many lie between two, stays a number.
        const isShown = isAmount && format?.numFmt?.kind !== 'date'
        return quoted(isShown ? formatCellValue(text, format?.numFmt) : harmless(text, content))
      })
      return `${fields.join(',')}\n`
    })
    .join('')
  return /[\u0080-\uffff]/.test(lines) ? BYTE_ORDER_MARK + lines : lines
}
