// A written document on paper, and as a page of the web.
import { readFile } from 'node:fs/promises'

import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { type HeadingStyles, normalizeHeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { type DocPageSetup, normalizePageSetup, pageGeometry, type RunningLine } from '../../../shared/writing/pageSetup.ts'
import { PAPER_FONT, paperCss, tallestPicture } from '../../../shared/writing/paperLook.ts'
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

const GREY = `color:#78716c;font:9pt ${PAPER_FONT},Arial,Helvetica,sans-serif`
/** As a text of a style sheet, which it can neither end nor leave. */
const quoted = (text: string) => `"${text.replace(/["\\<>\n\r\f]/g, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}"`

/** Inches. The numbers of a long list reach out of the text, and a printer cuts off what reaches into the margins. */
const OVERHANG = 0.5

function runningLine(place: 'top' | 'bottom', line: RunningLine | undefined, overhang: number): string {
  const text = line?.text?.trim()
  return [
    text && `@${place}-center{content:${quoted(text)};${GREY}}`,
    line?.showPageNumber && `@${place}-right{content:"Page " counter(page);${GREY};padding-right:${overhang}in}`,
  ]
    .filter(Boolean)
    .join('')
}

const PIXELS = /(?<![-\w])width:\s*([\d.]+)px/g
/** Pixels of a column that asks for nothing. */
const USUAL_COLUMN = 60

/** Columns keep their shares of a table that the paper makes narrower. A printer would shrink every page for one that is too wide. */
function fitColumns(html: string, room: number): string {
  return html.replace(/<colgroup>.*?<\/colgroup>/gs, (group) => {
    const widths = [...group.matchAll(PIXELS)].map(([, width]) => Number(width))
    const total = widths.reduce((sum, width) => sum + width, 0)
    const others = (group.match(/<col\b/g)?.length ?? 0) - widths.length
    if (!others) return group.replace(PIXELS, (_, width: string) => `width: ${((Number(width) / total) * 100).toFixed(2)}%`)
    const share = Math.max(0.1, Math.min(1, (room - others * USUAL_COLUMN) / total))
    return group.replace(PIXELS, (_, width: string) => `width: ${Math.floor(Number(width) * share)}px`)
  })
}

/** Without the words and signs that stand before it in its file. */
const functionOf = (script: string) => script.slice(script.indexOf('(room) =>'))

export async function writePrintRender({ html, title = '', page, headingStyles }: WritingPrint): Promise<PrintRender> {
  const setup = normalizePageSetup(page)
  const { size, orientation, margin, header, footer } = setup
  const paper = size === 'a4' ? 'A4' : 'Letter'
  const { top, right, bottom, left } = margin
  const overhang = Math.min(OVERHANG, left, right)
  const margins = { ...margin, left: left - overhang, right: right - overhang }
  const lines = runningLine('top', header, overhang) + runningLine('bottom', footer, overhang)
  const rule = `@page{size:${paper} ${orientation};margin:${top}in ${margins.right}in ${bottom}in ${margins.left}in;${lines}}body{margin:0 ${overhang}in}`
  const { width, left: before, right: behind, textHeight } = pageGeometry(setup, margin)
  const across = width - before - behind
  const text = fitColumns(cleanMarkup(html, { listNotes: true, pages: new Map() }), across)
  const pictures = `img{max-height:${tallestPicture(textHeight)}px;object-fit:contain}`
  const head = `<title>${escapeHtml(title || 'Document')}</title><style>${await fontFaces(PAPER_FONT + text)}${rule}${pictures}${paperCss(normalizeHeadingStyles(headingStyles))}</style>`
  const room = JSON.stringify({ width: across, height: textHeight })
  return {
    html: `<!doctype html><html><head>${head}</head><body class="paper">${text}</body></html>`,
    ...(text.includes(' data-note=') && { arrange: `(${functionOf(notesAtFoot)})(${room})` }),
    ...(text.includes(' data-page=') && { again: numberContents }),
    pdf: { background: true, paper, landscape: orientation === 'landscape', margins },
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

/** Pixels of its text. */
const WEB_PAGE = 672

/** A page that stands for itself, with everything that it shows. */
export async function writingPage({ html, title = '', headingStyles }: WritingPrint): Promise<string> {
  const text = fitColumns(await withHeldPictures(cleanMarkup(html, { listNotes: true, keepsWebPictures: true })), WEB_PAGE)
  const meta = '<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">'
  const room = `body{max-width:${WEB_PAGE + 48}px;margin:48px auto;padding:0 24px}`
  const style = `<style>${paperCss(normalizeHeadingStyles(headingStyles))}${room}</style>`
  return `<!doctype html><html><head>${meta}<title>${escapeHtml(title || 'Document')}</title>${style}</head><body class="paper">${text}</body></html>`
}
