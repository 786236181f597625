// Documents as pictures and tables, drawn by what also prints them.
import { normalizeDesignBody } from '../../shared/design/body.ts'
import { elementHtml, fillRule } from '../../shared/design/render/elementHtml.ts'
import { pageElementsHtml } from '../../shared/design/render/pagesHtml.ts'
import { normalizeBody } from '../../shared/diagrams/body.ts'
import { diagramPageBody, diagramPageList } from '../../shared/diagrams/pages.ts'
import { mapToSvg } from '../../shared/diagrams/svg/diagram.ts'
import { normalizeDrawDoc } from '../../shared/draw/doc/normalise.ts'
import { drawDocToSvg } from '../../shared/draw/render/svg.ts'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { columnsInUse } from '../../shared/sheets/address.ts'
import { normalizeSheetBody } from '../../shared/sheets/body.ts'
import { evaluateCellDisplay } from '../../shared/sheets/evaluate.ts'
import { migrateSlidesBody } from '../../shared/slides/deck.ts'
import { SLIDE_H, SLIDE_W } from '../../shared/slides/types.ts'
import { gridHtml, richTextHtml } from './markup.ts'

const MOST_ROWS = 100
const MOST_COLUMNS = 26
/** Larger ones take longer to compute than a visitor, and all others, should wait. */
const MOST_CELLS = 50_000
const MOST_PAGES = 60

/** Scales with the page, whatever its own size. */
const scaled = (width: number, height: number, inside: string, ground: string) =>
  `<svg class="sheet" viewBox="0 0 ${width} ${height}"><foreignObject width="${width}" height="${height}"><div class="art" style="width:${width}px;height:${height}px;background:${escapeHtml(ground)}">${inside}</div></foreignObject></svg>`

function sheetHtml(body: unknown): string {
  const { sheets, activeSheet, names } = normalizeSheetBody(body)
  const sheet = sheets[activeSheet] ?? sheets[0]
  if (!sheet) return ''
  const isLarge = sheets.reduce((sum, { rows, columns }) => sum + rows.length * columns.length, 0) > MOST_CELLS
  const last = sheet.rows.findLastIndex((row) => row.some((cell) => cell !== ''))
  const columns = sheet.columns.slice(0, MOST_COLUMNS)
  const rows = sheet.rows
    .slice(0, Math.min(last + 1, MOST_ROWS))
    .map((row, r) => columns.map((_, c) => (isLarge ? (row[c] ?? '') : evaluateCellDisplay(sheet, r, c, sheets, undefined, names))))
  const rest = last + 1 > MOST_ROWS ? `<p class="quiet">${last + 1 - MOST_ROWS} more rows</p>` : ''
  const width = columnsInUse(columns, rows)
  const filled = rows.map((row) => row.slice(0, width))
  return gridHtml(columns.slice(0, width), filled) + rest
}
function slidesHtml(body: unknown): string {
  const { slides, size } = migrateSlidesBody(body)
  const [width, height] = [size?.w ?? SLIDE_W, size?.h ?? SLIDE_H]
  return slides
    .slice(0, MOST_PAGES)
    .map(({ elements, background }) => scaled(width, height, elements.map(elementHtml).join(''), fillRule(background) || '#ffffff'))
    .join('')
}
function diagramHtml(body: unknown): string {
  const map = normalizeBody(body)
  const pages = diagramPageList(map).slice(0, MOST_PAGES)
  return pages
    .map(({ name }, at) => {
      const picture = mapToSvg(diagramPageBody(map, at), { padding: 24 }).svg
      return pages.length > 1 ? `<h3>${escapeHtml(name)}</h3>${picture}` : picture
    })
    .join('')
}
function designHtml(body: unknown): string {
  const design = normalizeDesignBody(body)
  return design.pages
    .slice(0, MOST_PAGES)
    .map((page, at) =>
      scaled(design.width, design.height, pageElementsHtml(design, at), fillRule(page.background ?? design.background) || '#ffffff'),
    )
    .join('')
}

const READERS: Record<string, (body: unknown) => string> = {
  doc: (body) => richTextHtml(isObject(body) ? (body.doc ?? body) : null),
  sheet: sheetHtml,
  slides: slidesHtml,
  map: diagramHtml,
  design: designHtml,
  draw: (body) => drawDocToSvg(normalizeDrawDoc(body)),
}
/** Empty where nothing can be shown; a damaged body spoils no page. */
export function documentHtml(docType: string, stored: unknown): string {
  const body = typeof stored === 'string' ? parseJson(stored) : stored
  try {
    return (isObject(body) && Object.hasOwn(READERS, docType) && READERS[docType]?.(body)) || ''
  } catch {
    return ''
  }
}
