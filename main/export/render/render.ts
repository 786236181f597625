// Everything printable becomes a page out of sight first, and that page a PDF for paper or for a file.
import type { PrintAnswer } from '../../../bridge/families/print.ts'
import { type PdfOptions, platform, type Size } from '../../platform/contract.ts'
import { messageOf } from '../saveFile.ts'

export interface PrintRender {
  /** A whole HTML document. */
  html: string
  /** The page's inner size in pixels. */
  size?: Size
  /** Runs in the page before it is printed. */
  arrange?: string
  /** Looks at the print and says what has to run in the page before it is printed for good. */
  again?: (pdf: Uint8Array) => string
  pdf: PdfOptions
}

export const NO_MARGINS = { top: 0, right: 0, bottom: 0, left: 0 } as const

// What a document brings along runs no scripts and loads nothing but what it holds itself and the files that are stored here.
const POLICY =
  '<meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="default-src \'none\'; style-src \'unsafe-inline\'; img-src data: zv-file:; font-src data:">'

// Desktops that sharpen text for the screen make letters up to a twentieth wider or narrower, and would do so on paper.
const TRUE_WIDTHS = '<style>html{text-rendering:geometricPrecision}</style>'

/** The policy has to come before everything that it holds for. */
export const withPolicy = (html: string): string => `<!doctype html>${POLICY}${TRUE_WIDTHS}${html.replace(/^\s*<!doctype[^>]*>/i, '')}`

export const renderToPdf = ({ html, size, arrange, again, pdf }: PrintRender): Promise<Uint8Array> =>
  platform().renderer.withPage(withPolicy(html), { size }, async (page) => {
    if (arrange) await page.run(arrange)
    const printed = await page.pdf(pdf)
    if (!again) return printed
    await page.run(again(printed))
    return page.pdf(pdf)
  })

/** Through the system's print dialog. */
export async function printRender(render: PrintRender, title: string): Promise<PrintAnswer> {
  const { landscape = false, paper } = render.pdf
  try {
    const pdf = await renderToPdf(render)
    const job = { title, landscape, ...(typeof paper === 'string' && { paper }) }
    const outcome = await platform().renderer.print(pdf, job)
    if (outcome === 'printed') return { ok: true }
    if (outcome === 'shown') return { ok: true, shown: true }
    if (outcome === 'cancelled') return { ok: false, cancelled: true }
    return { ok: false, error: `Could not print: ${outcome.failed || 'the printer refused the job'}` }
  } catch (fault) {
    return { ok: false, error: `Could not print: ${messageOf(fault)}` }
  }
}
