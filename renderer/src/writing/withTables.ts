// Markup for files and paper: a table that lives elsewhere comes along with its rows, a drawing, sketch, diagram, slide or chart as a
// picture, figures in words, and notes with theirs. Other live parts are there by their names.
import { FIGURE_KINDS } from '../../../shared/charts/shownFigures.ts'
import { cellsMarkup } from '../../../shared/interchange/cells/look.ts'
import { widgetTextForms } from '../../../shared/interchange/offers/widgetForms.ts'
import { mentionsInWords } from '../../../shared/mentions/mentions.ts'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { documentIdOfRef } from '../editorKit/index.ts'
import { resolveWidgetById } from '../files/index.ts'
import { readFigures } from '../lib/charts/readFigures.ts'
import { type DocumentPicture, lookOfDocument, MOST_ROWS } from '../lib/pastePayload/pictureOfDocument.ts'
import { readOnlyText } from '../lib/richText/readOnlyText.ts'
import { rowsShown, sketchToSvg } from '../widgets/index.ts'

function tableMarkup([names = [], ...rows]: string[][], title: string): string {
  const line = (cells: string[], tag: string) => `<tr>${cells.map((cell) => `<${tag}><p>${escapeHtml(cell)}</p></${tag}>`).join('')}</tr>`
  const body = rows.slice(0, MOST_ROWS).map((row) => line(row, 'td'))
  const name = title && `<p><strong>${escapeHtml(title)}</strong></p>`
  return `${name}<table data-header-repeat="true"><tbody>${line(names, 'th')}${body.join('')}</tbody></table>${restOf(rows.length)}`
}

const restOf = (count: number) => (count > MOST_ROWS ? `<p>The first ${MOST_ROWS} of ${count} rows.</p>` : '')

function pictureMarkup({ src, title }: DocumentPicture, width: number): HTMLElement {
  const picture = new Image()
  picture.src = src
  picture.alt = title
  if (width) picture.setAttribute('width', String(width))
  return picture
}

/** Null when it could not be drawn. */
async function drawnMarkup(svg: string, title: string, width: number): Promise<string | null> {
  const { drawAsPixels } = await import('../lib/pastePayload/drawMarkup.ts')
  const src = await drawAsPixels(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`)
  return src && pictureMarkup({ src, title }, width).outerHTML
}

const CHART_SIZE = [640, 320] as const

/** Null while there is nothing to show. */
async function figuresMarkup({ kind, content, title }: Widget, width: number): Promise<string | null> {
  const shown = await readFigures(kind, content)
  if ('figures' in shown) {
    const lines = shown.figures.map(({ label, text }) => `<p>${escapeHtml(label || title)}: <strong>${escapeHtml(text)}</strong></p>`)
    return lines.join('') || null
  }
  const { chartToSvg } = await import('../../../shared/design/render/chartSvg.ts')
  return drawnMarkup(chartToSvg({ ...shown.chart, title }, ...CHART_SIZE), title, width)
}

async function widgetMarkup(widget: Widget, width: number): Promise<string | null> {
  const { kind, title, content } = widget
  if (kind === 'table') {
    const rows = await rowsShown(widget)
    return rows && tableMarkup(rows, title)
  }
  if (kind === 'scratchpad') {
    const drawn = sketchToSvg(content, widget.width)
    return drawn && drawnMarkup(drawn, title, width)
  }
  if (FIGURE_KINDS.has(kind)) return figuresMarkup(widget, width)
  // In the JSON of a page a title with quotes would break what is around it.
  const text = kind === 'page' ? content : mentionsInWords(content)
  const words = widgetTextForms({ widgetKind: kind, title, content: text }).find((one) => one.kind === 'docNodes')
  if (!words) return null
  const holder = document.createElement('div')
  holder.append(readOnlyText({ type: 'doc', content: words.value }))
  return holder.innerHTML
}

export async function withTables(markup: string): Promise<string> {
  if (!/data-(?:widget|office)-embed/.test(markup)) return markup
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  const places = [...body.querySelectorAll<HTMLElement>('[data-widget-embed], [data-office-embed]')]
  for (const place of places) {
    const reference = place.dataset.widgetEmbed ?? ''
    const documentId = place.dataset.officeEmbed ?? documentIdOfRef(reference)
    if (documentId) {
      const found = await lookOfDocument(documentId)
      if (found && 'src' in found) place.replaceWith(pictureMarkup(found, Number(place.dataset.embedWidth)))
      else if (found)
        place.outerHTML = cellsMarkup(found).replace('<table', found.header ? '$& data-header-repeat="true"' : '$&') + restOf(found.count)
      continue
    }
    const { widget } = (await resolveWidgetById(reference)) ?? {}
    const own = widget && (await widgetMarkup(widget, Number(place.dataset.embedWidth)))
    if (own) place.outerHTML = own
  }
  return body.innerHTML
}
