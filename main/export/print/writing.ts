// A written document on paper, and as a page of the web.
import { readFile } from 'node:fs/promises'

import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { type HeadingStyles, normalizeHeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { type DocPageSetup, normalizePageSetup, pageGeometry, type RunningLine } from '../../../shared/writing/pageSetup.ts'
import { PAPER_FONT, paperCss } from '../../../shared/writing/paperLook.ts'
import { getFile } from '../../db/files.ts'
import { cleanMarkup } from '../document/markup.ts'
import { fontFaces } from '../render/fonts.ts'
import { type PrintRender, renderToPdf } from '../render/render.ts'
import { headingPages, numberContents } from './headingPages.ts'
import notesAtFoot from './notesAtFoot.js?raw'

export interface WritingPrint {
  html: string
  title?: string
  page?: DocPageSetup
  headingStyles?: HeadingStyles
}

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

/** Without the words and signs that stand before it in its file. */
const functionOf = (script: string) => script.slice(script.indexOf('(room) =>'))

export async function writePrintRender({ html, title = '', page, headingStyles }: WritingPrint): Promise<PrintRender> {
  const setup = normalizePageSetup(page)
  const { size, orientation, margin, header, footer } = setup
  const paper = size === 'a4' ? 'A4' : 'Letter'
  const { top, right, bottom, left } = margin
  const rule = `@page{size:${paper} ${orientation};margin:${top}in ${right}in ${bottom}in ${left}in;${runningLine('top', header)}${runningLine('bottom', footer)}}`
  const text = cleanMarkup(html, { listNotes: true, pages: new Map() })
  const head = `<title>${escapeHtml(title || 'Document')}</title><style>${await fontFaces(PAPER_FONT + text)}${rule}${paperCss(normalizeHeadingStyles(headingStyles))}</style>`
  const { width, left: before, right: behind, textHeight } = pageGeometry(setup, margin)
  const room = JSON.stringify({ width: width - before - behind, height: textHeight })
  return {
    html: `<!doctype html><html><head>${head}</head><body class="paper">${text}</body></html>`,
    ...(text.includes(' data-note=') && { arrange: `(${functionOf(notesAtFoot)})(${room})` }),
    ...(text.includes(' data-page=') && { again: numberContents }),
    pdf: { background: true, paper, landscape: orientation === 'landscape', margins: margin },
  }
}

/** For contents in files that others lay out: there the pages are nearly the same. Nothing when the text has no contents. */
export async function pagesOfHeadings(document: WritingPrint): Promise<ReadonlyMap<string, number>> {
  if (!document.html.includes('data-table-of-contents')) return new Map()
  const { again: _, ...render } = await writePrintRender(document)
  try {
    return headingPages(await renderToPdf(render))
  } catch (fault) {
    // The file is whole without them, and whoever opens it can have them worked out there.
    console.error('[export] the pages of the headings could not be found', fault)
    return new Map()
  }
}

const PICTURE_TYPES: Readonly<Record<string, string>> = { svg: 'svg+xml', jpg: 'jpeg' }

/** Nobody else can reach what is stored here. */
async function withHeldPictures(html: string): Promise<string> {
  const held = new Map<string, string>()
  for (const [address, id = ''] of html.matchAll(/zv-file:\/\/([\w-]+)/gi)) {
    const file = held.has(address) ? null : getFile(id)
    if (!file) continue
    const type = file.ext.replace('.', '').toLowerCase()
    const bytes = await readFile(file.storedPath).catch(() => null)
    if (bytes) held.set(address, `data:image/${PICTURE_TYPES[type] ?? type};base64,${bytes.toString('base64')}`)
  }
  return html.replace(/zv-file:\/\/[\w-]+/gi, (address) => held.get(address) ?? '')
}

/** A page that stands for itself, with everything that it shows. */
export async function writingPage({ html, title = '', headingStyles }: WritingPrint): Promise<string> {
  const text = await withHeldPictures(cleanMarkup(html, { listNotes: true, keepsWebPictures: true }))
  const meta = '<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">'
  const room = 'body{max-width:720px;margin:48px auto;padding:0 24px}'
  const style = `<style>${paperCss(normalizeHeadingStyles(headingStyles))}${room}</style>`
  return `<!doctype html><html><head>${meta}<title>${escapeHtml(title || 'Document')}</title>${style}</head><body class="paper">${text}</body></html>`
}
