// Markup for files and paper: a table that lives elsewhere comes along with its rows. Other live parts are there by their names.
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { resolveWidgetById } from '../files/index.ts'
import { rowsShown } from '../widgets/index.ts'

/** More would make a file that no program opens. */
const MOST_ROWS = 2000

function tableMarkup([names = [], ...rows]: string[][], title: string): string {
  const line = (cells: string[], tag: string) => `<tr>${cells.map((cell) => `<${tag}><p>${escapeHtml(cell)}</p></${tag}>`).join('')}</tr>`
  const body = rows.slice(0, MOST_ROWS).map((row) => line(row, 'td'))
  const rest = rows.length > MOST_ROWS ? `<p>The first ${MOST_ROWS} of ${rows.length} rows.</p>` : ''
  const name = title && `<p><strong>${escapeHtml(title)}</strong></p>`
  return `${name}<table data-header-repeat="true"><tbody>${line(names, 'th')}${body.join('')}</tbody></table>${rest}`
}

export async function withTables(markup: string): Promise<string> {
  if (!markup.includes('data-widget-embed')) return markup
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  const places = [...body.querySelectorAll<HTMLElement>('[data-widget-embed]')]
  for (const place of places) {
    const { widget } = (await resolveWidgetById(place.dataset.widgetEmbed ?? '')) ?? {}
    const rows = widget?.kind === 'table' ? await rowsShown(widget) : null
    if (widget && rows) place.outerHTML = tableMarkup(rows, widget.title)
  }
  return body.innerHTML
}
