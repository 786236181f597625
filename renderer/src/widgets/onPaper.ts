// A work widget on paper and in files, where it cannot be shown live: a table with its rows, a sketch or chart as a picture, figures in words,
// and notes and tasks with theirs.
import { FIGURE_KINDS } from '../../../shared/charts/shownFigures.ts'
import type { DocNode } from '../../../shared/interchange/forms.ts'
import { widgetTextForms } from '../../../shared/interchange/offers/widgetForms.ts'
import { mentionsInWords } from '../../../shared/mentions/mentions.ts'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { isPlainColour } from '../../../shared/writing/headingStyles.ts'
import { api } from '../lib/api/index.ts'
import { readFigures } from '../lib/charts/readFigures.ts'
import { MOST_ROWS, pictureMarkup, restOf } from '../lib/pastePayload/pictureOfDocument.ts'
import { readOnlyText } from '../lib/richText/readOnlyText.ts'
import { sketchToSvg } from './sketch/strokes.ts'
import { rowsShown } from './table/rowsShown.ts'
import { isOwnList, readOwnList, shownOwnTasks } from './tasks/ownTasks.ts'
import { STICKY_COLOURS } from './text/stickyColours.ts'

function tableMarkup([names = [], ...rows]: string[][], title: string): string {
  const line = (cells: string[], tag: string) => `<tr>${cells.map((cell) => `<${tag}><p>${escapeHtml(cell)}</p></${tag}>`).join('')}</tr>`
  const body = rows.slice(0, MOST_ROWS).map((row) => line(row, 'td'))
  const name = title && `<p><strong>${escapeHtml(title)}</strong></p>`
  return `${name}<table data-header-repeat="true"><tbody>${line(names, 'th')}${body.join('')}</tbody></table>${restOf(rows.length)}`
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

/** Those that the list shows. What a desk has to do is known to the core, which leaves out the last ones of very many. */
async function tasksShown({ id, content }: Widget): Promise<DocNode[]> {
  const lines = isOwnList(content) ? [] : (await api.wires.readSource(id)).split('\n')
  const tasks = isOwnList(content)
    ? shownOwnTasks(readOwnList(content))
    : lines.flatMap((line) => {
        const [, box, title = ''] = /^- \[([ x])\] (.+)$/.exec(line) ?? []
        return box ? [{ title, done: box === 'x' }] : []
      })
  const paragraph = (text: string): DocNode => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const itemOf = (title: string) => [paragraph(mentionsInWords(title) || ' ')]
  const items = tasks.map(({ title, done }): DocNode => ({ type: 'taskItem', attrs: { checked: done }, content: itemOf(title) }))
  const rest = lines.filter((line) => /^\(\+\d+ more\)$/.test(line))
  return items.length ? [{ type: 'taskList', content: items }, ...rest.map(paragraph)] : []
}

function wordsMarkup(nodes: readonly DocNode[]): string {
  const holder = document.createElement('div')
  holder.append(readOnlyText({ type: 'doc', content: nodes }))
  return holder.innerHTML
}

/** Null for what has no words and no picture. */
export async function widgetOnPaper(widget: Widget, width: number): Promise<string | null> {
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
  if (kind === 'task-list') return wordsMarkup(await tasksShown(widget)) || null
  // In the JSON of a page a title with quotes would break what is around it.
  const text = kind === 'page' ? content : mentionsInWords(content)
  const words = widgetTextForms({ widgetKind: kind, title, content: text }).find((one) => one.kind === 'docNodes')
  return words ? wordsMarkup(words.value) : null
}

/** Only a sticky has a colour of its own below its words. */
export function groundOnPaper({ kind, color }: Widget): string | undefined {
  const own = color ?? STICKY_COLOURS[0]
  return kind === 'sticky' && isPlainColour(own) ? own : undefined
}
