// PDF files: their words, pictures of their pages, and the words in pictures of scanned pages.
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { Worker } from 'tesseract.js'
import type { PdfRun } from '../../shared/records/pdf.ts'

const { resolve } = createRequire(import.meta.url)
const MOST_TEXT = 12_000
const MOST_READ_PAGES = 12
/** What a window can hold of a book's words and where they stand. */
const MOST_RUNS = 150_000
const SCAN_SCALE = 2
/** More than any screen shows; a page may claim to be as large as a field. */
const MOST_PIXELS = 24_000_000
/** A canvas with a longer side ends the process. */
const MOST_EDGE = 16_000

interface Sheet {
  canvas: { encode(format: 'png'): Promise<Uint8Array> }
  context: object
}
interface CanvasFactory {
  create(width: number, height: number): Sheet
  destroy(sheet: Sheet): void
}

export interface PageSize {
  width: number
  height: number
}

async function openPdf<T>(bytes: Uint8Array, use: (pdf: PDFDocumentProxy) => Promise<T>): Promise<T> {
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const folder = (name: string) => `${join(dirname(resolve('pdfjs-dist/package.json')), name)}/`
  const opening = getDocument({
    // The library takes the bytes over, and they may be wanted again.
    data: new Uint8Array(bytes),
    cMapUrl: folder('cmaps'),
    standardFontDataUrl: folder('standard_fonts'),
    wasmUrl: folder('wasm'),
    isEvalSupported: false,
    useSystemFonts: false,
    verbosity: VerbosityLevel.ERRORS,
  })
  try {
    return await use(await opening.promise)
  } finally {
    await opening.destroy()
  }
}

/** The text of a scan is missing or a few signs of its frame; then its pages are read as pictures. */
export async function pdfText(bytes: Uint8Array, most = MOST_TEXT): Promise<string> {
  return openPdf(bytes, async (pdf) => {
    let text = ''
    let read = 0
    for (let number = 1; number <= pdf.numPages && text.length <= most; number++) {
      read++
      const page = await pdf.getPage(number)
      const { items } = await page.getTextContent()
      text += `${items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')}\n\n`
      page.cleanup()
    }
    const written = text.trim()
    if (written.length >= 16 && written.length >= 8 * read) return written
    const seen = await readPictures(pdf).catch((error: unknown) => {
      console.error('[documents] a scan could not be read:', error)
      return ''
    })
    return seen.length > written.length ? seen : written
  })
}

export const pdfPages = (bytes: Uint8Array): Promise<PageSize[]> =>
  openPdf(bytes, async (pdf) => {
    const sizes: PageSize[] = []
    for (let number = 1; number <= pdf.numPages; number++) {
      const { width, height } = (await pdf.getPage(number)).getViewport({ scale: 1 })
      sizes.push({ width, height })
    }
    return sizes
  })

/** For each page the words on it, in the order they are read. Of a very long file, the first pages have them. */
export const pdfWords = (bytes: Uint8Array): Promise<PdfRun[][]> =>
  openPdf(bytes, async (pdf) => {
    const { Util } = await import('pdfjs-dist/legacy/build/pdf.mjs')
    const pages: PdfRun[][] = []
    let count = 0
    for (let number = 1; number <= pdf.numPages && count < MOST_RUNS; number++) {
      const page = await pdf.getPage(number)
      const { transform } = page.getViewport({ scale: 1 })
      const runs: PdfRun[] = []
      const { items, styles } = await page.getTextContent()
      for (const item of items) {
        if (!('str' in item)) continue
        const last = runs.at(-1)
        if (item.str) {
          const [a = 1, b = 0, c = 0, d = 1, x = 0, y = 0]: number[] = Util.transform(transform, item.transform)
          const angle = Math.round((Math.atan2(b, a) * 180) / Math.PI)
          const font = styles[item.fontName]?.fontFamily ?? 'sans-serif'
          runs.push({ text: item.str, x, y, width: item.width, size: Math.hypot(c, d), font, angle, ends: item.hasEOL })
        } else if (last && item.hasEOL) last.ends = true
      }
      count += runs.length
      pages.push(runs)
      page.cleanup()
    }
    return pages
  })

/** Pages count from 1. `edge` makes the longer side that many pixels long, whatever the scale. */
export interface Drawing {
  pages: readonly number[]
  scale?: number
  edge?: number
}

export const drawPdf = (bytes: Uint8Array, { pages, scale, edge }: Drawing): Promise<Uint8Array[]> =>
  openPdf(bytes, async (pdf) => {
    const drawn: Uint8Array[] = []
    for (const number of pages) if (number >= 1 && number <= pdf.numPages) drawn.push(await drawPage(pdf, number, { scale, edge }))
    return drawn
  })

async function drawPage(pdf: PDFDocumentProxy, number: number, { scale = 1, edge }: Omit<Drawing, 'pages'>): Promise<Uint8Array> {
  const page = await pdf.getPage(number)
  const { width, height } = page.getViewport({ scale: 1 })
  const longer = Math.max(width, height)
  const wanted = edge ? edge / longer : scale
  const viewport = page.getViewport({ scale: Math.min(wanted, Math.sqrt(MOST_PIXELS / (width * height)), MOST_EDGE / longer) })
  // The library's own canvas: shapes made for another one are refused.
  const factory = pdf.canvasFactory as CanvasFactory
  const sheet = factory.create(Math.ceil(viewport.width), Math.ceil(viewport.height))
  try {
    await page.render({ canvas: null, canvasContext: sheet.context as never, viewport, background: '#ffffff' }).promise
    page.cleanup()
    return await sheet.canvas.encode('png')
  } finally {
    // Held until then: a canvas that is collected while another thread still reads it ends the process.
    factory.destroy(sheet)
  }
}

let reader: Promise<Worker> | null = null
async function startReader(): Promise<Worker> {
  const { createWorker, OEM } = await import('tesseract.js')
  const langPath = join(dirname(resolve('@tesseract.js-data/eng/package.json')), '4.0.0_best_int')
  // Without `none` it writes its data into the working folder.
  return createWorker('eng', OEM.LSTM_ONLY, { langPath, gzip: true, cacheMethod: 'none', errorHandler: () => {} })
}

async function readPictures(pdf: PDFDocumentProxy): Promise<string> {
  reader ??= startReader()
  reader.catch(() => {
    reader = null
  })
  const worker = await reader
  const texts: string[] = []
  let length = 0
  for (let number = 1; number <= Math.min(pdf.numPages, MOST_READ_PAGES) && length <= MOST_TEXT; number++) {
    const picture = await drawPage(pdf, number, { scale: SCAN_SCALE })
    const { data } = await worker.recognize(Buffer.from(picture))
    const text = data.text.trim()
    if (text) texts.push(text)
    length += text.length + 1
  }
  return texts.join('\n\n').trim()
}
