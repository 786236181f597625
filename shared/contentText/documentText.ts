// The words of an office document's body.
import { normalizeContent, storyPlainText } from '../design/text.ts'
import { drawObjectWords } from '../draw/doc/words.ts'
import { isObject } from '../records/common.ts'
import { plural, squash, tiptapToText } from './plainText.ts'
import type { WidgetTextResolvers } from './resolvers.ts'
import { widgetFileBodyToText } from './widgetText.ts'

const MOST = 12_000
const MOST_SHEET_ROWS = 200

type Fields = Record<string, unknown>
const objects = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isObject) : [])
const textIn = (value: unknown): string => (typeof value === 'string' ? value : '')
const runsText = (paragraph: Fields) =>
  objects(paragraph.runs)
    .map(({ text }) => textIn(text))
    .join('')
/** What follows a sheet's last entry, to the right and below, are empty cells: they say nothing. */
export function cellsLine(value: unknown): string[] {
  const cells = Array.isArray(value) ? value.map((cell) => String(cell ?? '')) : []
  const last = cells.findLastIndex((cell) => cell.trim())
  return last < 0 ? [] : [cells.slice(0, last + 1).join(' | ')]
}

/** The body's tabs, or the one tab of the first sheet format. */
export const tabsOf = (body: Fields): Fields[] => (Array.isArray(body.sheets) ? objects(body.sheets) : [body])

function sheetText(body: Fields): string {
  return tabsOf(body)
    .flatMap((tab) => {
      const rows = Array.isArray(tab.rows) ? tab.rows.slice(0, MOST_SHEET_ROWS) : []
      return [...(textIn(tab.name) ? [textIn(tab.name)] : []), ...cellsLine(tab.columns), ...rows.flatMap(cellsLine)]
    })
    .join('\n')
}
function chartText(chart: Fields): string {
  const { categories, series } = isObject(chart.data) ? chart.data : {}
  return [...cellsLine([textIn(chart.title)]), ...cellsLine(categories), ...objects(series).flatMap(figuresLine)].join('\n')
}
const figuresLine = ({ name, values }: Fields) => cellsLine([textIn(name), ...(Array.isArray(values) ? values : [])])
function slideElementText({ type, paragraphs, cells, chart }: Fields): string {
  if (type === 'text' || type === 'shape') return objects(paragraphs).map(runsText).join('\n')
  if (type === 'table' && Array.isArray(cells)) return cells.flatMap(cellsLine).join('\n')
  return type === 'chart' && isObject(chart) ? chartText(chart) : ''
}
function slidesText(body: Fields): string {
  return objects(body.slides)
    .flatMap((slide, at) => {
      const texts = objects(slide.elements).map(slideElementText)
      const text = [...texts, textIn(slide.notes)].filter((part) => part).join('\n')
      return text.trim() ? [`Slide ${at + 1}: ${text}`] : []
    })
    .join('\n')
}
function shapeWords({ data, label, cells }: Fields): string[] {
  const rows = Array.isArray(cells) ? cells.flatMap(cellsLine) : []
  return [textIn(isObject(data) ? (data.label ?? label) : label), ...rows]
}
/** Shapes and lines of one page, with what is written on them. */
const pageWords = (page: Fields): string =>
  [...objects(page.nodes).flatMap(shapeWords), ...objects(page.edges).map(({ label }) => textIn(label))].filter((words) => words).join(', ')
/** The first page lies in the body itself. */
function mapText(body: Fields): string {
  const pages = [{ ...body, name: body.pageName }, ...objects(body.pages)]
  const count = (list: 'nodes' | 'edges') => pages.reduce((sum, page: Fields) => sum + objects(page[list]).length, 0)
  const named = (page: Fields, at: number) => `${textIn(page.name) || `Page ${at + 1}`}: ${pageWords(page)}`
  const words = pages.length > 1 ? pages.map(named) : pages.map(pageWords)
  return [`Diagram with ${count('nodes')} nodes, ${count('edges')} connections`, ...words].join('\n')
}
function drawText(body: Fields): string {
  const layers = objects(body.layers)
  const tops = layers.flatMap((layer) => objects(layer.objects))
  const names = layers.map(({ name }) => textIn(name).trim()).filter((name) => name)
  const head = `Drawing: ${plural(layers.length, 'layer')}, ${plural(tops.length, 'object')}`
  return [head, ...(names.length ? [`Layers: ${names.join(', ')}`] : []), ...drawObjectWords(tops)].join('\n')
}
function designText(body: Fields): string {
  const elementText = (element: Fields) =>
    Array.isArray(element.paragraphs)
      ? objects(element.paragraphs)
          .map(runsText)
          .filter((text) => text)
          .join('\n')
      : textIn(element.text) || slideElementText(element)
  // The open page stands in the body twice. A story stands in no frame.
  const pages = objects(body.pages)
  const elements = pages.length ? pages.flatMap((page) => objects(page.elements)) : objects(body.elements)
  const stories = isObject(body.stories) ? Object.values(body.stories) : []
  return [...elements.map(elementText), ...stories.map((story) => storyPlainText(normalizeContent(story)))]
    .filter((text) => text)
    .join('\n')
}

const READERS: Readonly<Record<string, (body: Fields) => string>> = {
  doc: (body) => tiptapToText(body.doc ?? body),
  sheet: sheetText,
  slides: slidesText,
  map: mapText,
  draw: drawText,
}

export function docBodyToText(docType: string, body: unknown, resolvers: WidgetTextResolvers = {}, most = MOST): string {
  if (!isObject(body)) return ''
  // A stored widget has a limit of its own.
  if (docType === 'widget') return widgetFileBodyToText(body, '', resolvers)
  return squash((READERS[docType] ?? designText)(body)).slice(0, most)
}
