// Designs on paper and as files. A picture shows the open page, a PDF all of them, for the press with their marks.
import type { DesignExport } from '../../../bridge/families/design.ts'
import type { SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import { normalizeDesignBody } from '../../../shared/design/body.ts'
import {
  designPrintHtml,
  designPrintHtmlAllPages,
  designPrintSize,
  designToHtml,
  designToHtmlAllPages,
} from '../../../shared/design/render/pagesHtml.ts'
import { printedPixelsPerInch } from '../../../shared/design/sizes.ts'
import type { DesignBody } from '../../../shared/design/types.ts'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { platform } from '../../platform/contract.ts'
import { fontFaces } from '../render/fonts.ts'
import { NO_MARGINS, type PrintRender, renderToPdf, withPolicy } from '../render/render.ts'
import { fileStem, saveMade } from '../saveFile.ts'
import { addTrimBox } from './trimBox.ts'

type DesignOutput = Omit<DesignExport, 'design'>

const inches = (pixels: number) => Math.max(pixels, 1) / 96

export async function designPrintRender(
  design: DesignBody,
  { format = 'pdf', printMarks = false, title = '' }: DesignOutput = {},
): Promise<PrintRender> {
  const options = { cropMarks: printMarks }
  const { pageWidth, pageHeight } = designPrintSize(design, options)
  const [width, height] = printMarks ? [pageWidth, pageHeight] : [design.width, design.height]
  // A picture has the pixels of the design, paper its true size.
  const scale = format === 'pdf' ? 96 / printedPixelsPerInch(design) : 1
  const paper = { width: width * scale, height: height * scale }
  const hasMore = format === 'pdf' && design.pages.length > 1
  const [one, all] = printMarks ? [designPrintHtml, designPrintHtmlAllPages] : [designToHtml, designToHtmlAllPages]
  const html = hasMore ? all(design, options) : one(design, options)
  const head = `<title>${escapeHtml(title || 'Design')}</title><style>${await fontFaces(html)}@page{size:${paper.width}px ${paper.height}px;margin:0}${scale === 1 ? '' : `html{zoom:${scale}}`}</style></head>`
  return {
    html: html.replace('</head>', () => head),
    size: { width, height },
    pdf: {
      background: true,
      preferPageRule: true,
      paper: { width: inches(paper.width), height: inches(paper.height) },
      margins: NO_MARGINS,
    },
  }
}

export async function designToPdf(design: DesignBody, output: DesignOutput): Promise<Uint8Array> {
  const pdf = await renderToPdf(await designPrintRender(design, output))
  if (!output.printMarks) return pdf
  const { width, height } = design
  const { bleed, markMargin } = designPrintSize(design, { cropMarks: true })
  return addTrimBox(pdf, { width, height, bleed, markMargin, pixelsPerInch: printedPixelsPerInch(design) })
}

/** In exactly the size of the page. */
async function renderToPng({ html, size }: PrintRender): Promise<Uint8Array> {
  const { renderer, pictures } = platform()
  const shot = await renderer.withPage(withPolicy(html), { size }, (page) => page.png(size))
  if (!size || (shot.width === size.width && shot.height === size.height)) return shot.png
  const fitted = await pictures.convert(shot.png, { size, format: 'png' })
  if (!fitted) throw new Error('the picture could not be drawn')
  return fitted
}

export function exportDesign({ design, title, format = 'pdf', printMarks = false }: DesignExport): Promise<SaveAnswer> {
  const kind = format.toUpperCase()
  const stem = fileStem(title, 'design') + (printMarks ? '-print' : '')
  const saving = { title: printMarks ? 'Export print PDF' : `Export ${kind}`, stem, extension: format, kind, failure: 'Could not export' }
  return saveMade(saving, async () => {
    const body = normalizeDesignBody(design)
    const output = { format, printMarks, ...(title && { title }) }
    return format === 'png' ? renderToPng(await designPrintRender(body, output)) : designToPdf(body, output)
  })
}
