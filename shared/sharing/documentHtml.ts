// Documents inside a shared folder as simple markup, for readers that cannot open their bodies. Every text in it is escaped.
import { normalizeBody } from '../diagrams/body.ts'
import { diagramPageBody, diagramPageList } from '../diagrams/pages.ts'
import { mapToSvg } from '../diagrams/svg/diagram.ts'
import type { MapBody } from '../diagrams/types.ts'
import { escapeHtml } from '../printing/escapeHtml.ts'
import { isObject } from '../records/common.ts'
import { columnLetters } from '../sheets/address.ts'
import { normalizeSheetBody } from '../sheets/body.ts'
import { evaluateCellDisplay } from '../sheets/evaluate.ts'

/** A sheet with more would hold up the window for longer than anybody reads. */
const MOST_ROWS = 500

export function sheetSnapshotHtml(body: unknown): string {
  const { sheets, activeSheet, names } = normalizeSheetBody(body)
  const sheet = sheets[activeSheet] ?? sheets[0]
  if (!sheet) return '<table class="office-sheet"></table>'
  const line = (cells: string[], tag: string) => `<tr>${cells.map((cell) => `<${tag}>${escapeHtml(cell)}</${tag}>`).join('')}</tr>`
  const head = line(
    sheet.columns.map((name, at) => name || columnLetters(at)),
    'th',
  )
  const last = sheet.rows.findLastIndex((row) => row.some((cell) => cell !== ''))
  const rows = sheet.rows.slice(0, Math.min(last + 1, MOST_ROWS)).map((_, row) =>
    line(
      sheet.columns.map((_name, column) => evaluateCellDisplay(sheet, row, column, sheets, undefined, names)),
      'td',
    ),
  )
  return `<table class="office-sheet"><thead>${head}</thead><tbody>${rows.join('')}</tbody></table>`
}

function textsIn(part: unknown, depth = 0): string[] {
  if (Array.isArray(part)) return part.flatMap((one) => textsIn(one, depth))
  if (!isObject(part) || depth > 50) return []
  const own = typeof part.text === 'string' && part.text.trim() ? [part.text] : []
  return [...own, ...[part.runs, part.paragraphs, part.children].flatMap((inside) => textsIn(inside, depth + 1))]
}
export function slidesSnapshotHtml(body: unknown): string {
  const slides = isObject(body) && Array.isArray(body.slides) ? body.slides.filter(isObject) : []
  if (!slides.length) return '<p>(empty deck)</p>'
  return slides
    .map(({ title, elements }, at) => {
      const heading = typeof title === 'string' && title.trim() ? title : `Slide ${at + 1}`
      const texts = textsIn(elements).map((text) => `<p>${escapeHtml(text)}</p>`)
      return `<section class="office-slide"><h3>${escapeHtml(heading)}</h3>${texts.join('')}</section>`
    })
    .join('')
}

function mapPageHtml(map: MapBody, name: string): string {
  const nameOf = new Map(map.nodes.map(({ id, label }) => [id, label]))
  const list = (items: string[]) => (items.length ? `<ul>${items.map((item) => `<li>${item}</li>`).join('')}</ul>` : '<p>(none)</p>')
  const note = (text: string | undefined) => (text ? ` <em>(${escapeHtml(text)})</em>` : '')
  const nodes = map.nodes.map(({ label, shape }) => escapeHtml(label || '(unnamed)') + note(shape))
  const edges = map.edges.map(
    ({ source, target, label }) =>
      `${escapeHtml(nameOf.get(source) || source)} → ${escapeHtml(nameOf.get(target) || target)}${note(label)}`,
  )
  let picture = ''
  try {
    if (map.nodes.length) picture = `<div class="office-map-svg">${mapToSvg(map, { padding: 24 }).svg}</div>`
  } catch {
    // The lists below say the same.
  }
  return `<div class="office-map">${name && `<h3>${escapeHtml(name)}</h3>`}${picture}<h4>Nodes</h4>${list(nodes)}<h4>Connections</h4>${list(edges)}</div>`
}
export function mapSnapshotHtml(body: unknown): string {
  const map = normalizeBody(body)
  const pages = diagramPageList(map)
  return pages.map(({ name }, at) => mapPageHtml(diagramPageBody(map, at), pages.length > 1 ? name : '')).join('')
}
