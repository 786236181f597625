// A written document on paper.

import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { type DocPageSetup, normalizePageSetup, type RunningLine } from '../../../shared/writing/pageSetup.ts'
import { cleanMarkup } from '../document/markup.ts'
import { fontFaces } from '../render/fonts.ts'
import type { PrintRender } from '../render/render.ts'

export interface WritingPrint {
  html: string
  title?: string
  page?: DocPageSetup
}

const STYLE = `
body { margin: 0; color: #1c1917; font: 12pt/1.5 Georgia, "Times New Roman", serif; }
h1 { font-size: 22pt; } h2 { font-size: 17pt; } h3 { font-size: 14pt; }
h1, h2, h3, h4, h5, h6 { line-height: 1.25; break-after: avoid; }
p:empty::before { content: "\\200b"; }
table { width: 100%; border-collapse: collapse; } tr, img { break-inside: avoid; }
/* Columns that are wider than the paper together get narrower. */
table { min-width: 0 !important; max-width: 100% !important; } col { min-width: 0 !important; } td, th { overflow-wrap: anywhere; }
th, td { padding: 4px 8px; border: 1px solid #999; text-align: left; vertical-align: top; }
th > p, td > p, li > p { margin: 0; }
pre { padding: 10px; border-radius: 4px; background: #f5f5f4; white-space: pre-wrap; }
img { max-width: 100%; height: auto; }
blockquote { margin-left: 0; padding-left: 12px; border-left: 3px solid #ccc; color: #555; }
ul[data-type="taskList"] { padding: 0; list-style: none; accent-color: #57534e; }
ul[data-type="taskList"] li { display: flex; gap: 0.5em; } ul[data-type="taskList"] li > div { flex: 1; } ul[data-type="taskList"] p { margin: 0; }
ins.tc-insert { color: #15803d; } del.tc-delete { color: #b3261e; }
.embed { margin: 1em 0; padding: 10px 12px; border: 1px solid #ccc; border-radius: 4px; color: #555; }
.contents p { margin: 0.2em 0; }
.notes { margin-top: 2em; padding-top: 0.6em; border-top: 1px solid #ccc; font-size: 10pt; } .notes p { margin: 0.3em 0; }`

const GREY = 'color:#78716c;font:9pt Arial,Helvetica,sans-serif'
/** As a text of a style sheet, which it can neither end nor leave. */
const quoted = (text: string) => `"${text.replace(/["\\<>\n\r\f]/g, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}"`

function runningLine(place: 'top' | 'bottom', line: RunningLine | undefined): string {
  const text = line?.text?.trim()
  return [
    text && `@${place}-center{content:${quoted(text)};${GREY}}`,
    line?.showPageNumber && `@${place}-right{content:"Page " counter(page);${GREY}}`,
  ]
    .filter(Boolean)
    .join('')
}

export async function writePrintRender({ html, title = '', page }: WritingPrint): Promise<PrintRender> {
  const { size, orientation, margin, header, footer } = normalizePageSetup(page)
  const paper = size === 'a4' ? 'A4' : 'Letter'
  const { top, right, bottom, left } = margin
  const rule = `@page{size:${paper} ${orientation};margin:${top}in ${right}in ${bottom}in ${left}in;${runningLine('top', header)}${runningLine('bottom', footer)}}`
  const text = cleanMarkup(html, { listNotes: true })
  const head = `<title>${escapeHtml(title || 'Document')}</title><style>${await fontFaces(text)}${rule}${STYLE}</style>`
  return {
    html: `<!doctype html><html><head>${head}</head><body>${text}</body></html>`,
    pdf: { background: true, paper, landscape: orientation === 'landscape', margins: margin },
  }
}
