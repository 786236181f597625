// The process that reads, draws and writes files for the core, one after another. It ends by itself when there is nothing to do.
import { readFile, stat } from 'node:fs/promises'
import { normalizeSheetBody } from '../../shared/sheets/body.ts'
import { type PageRequest, readForPage } from './forPage.ts'
import { type Drawing, drawPdf, pdfPages, pdfText, pdfWords } from './pdf.ts'
import type { SlidesFile } from './slides/write.ts'
import { MOST_TEXT, officeText } from './text.ts'
import { Refusal, reasonUnread } from './unpack.ts'
import { withinMemory } from './withinMemory.ts'
import type { WordDocument } from './word/write.ts'

/** `kind`: that of the file for its text, else what to do. */
interface Request extends PageRequest {
  id: number
  /** Where the file lies, or its bytes. */
  file: string | Uint8Array
  drawing?: Drawing
  document?: WordDocument
  slides?: SlidesFile
  workbook?: unknown
  /** So many letters of its text. */
  most?: number
}

const IDLE_MS = 60_000
const MOST_MEGABYTES = 256
/** Nothing in it is packed, or a picture: all of it becomes cells. */
const MOST_TEXT_MEGABYTES = 64
const TEXT = /\.(?:csv|tsv|txt|json)$/i
const UNWRITABLE = 'something in it cannot be written to such a file'
const armed = () => setTimeout(() => process.exit(0), IDLE_MS)
let idle = armed()

async function bytesOf(file: string | Uint8Array, name = ''): Promise<Uint8Array> {
  const most = TEXT.test(name) ? MOST_TEXT_MEGABYTES : MOST_MEGABYTES
  const size = typeof file === 'string' ? (await stat(file)).size : file.byteLength
  if (size > most * 1024 * 1024) throw new Refusal(`it is larger than ${most} MB`)
  return typeof file === 'string' ? readFile(file) : file
}

async function answer(request: Request): Promise<object> {
  const { kind, file, drawing, document, slides, workbook, name, most = MOST_TEXT } = request
  if (kind === 'word-write' && document) return { file: await (await import('./word/write.ts')).writeWord(document) }
  if (kind === 'slides-write' && slides) return { file: await (await import('./slides/write.ts')).writeSlides(slides) }
  if (workbook) {
    const { writeCsv, writeWorkbook } = await import('./workbook/write.ts')
    const body = normalizeSheetBody(workbook)
    return { file: kind === 'csv-write' ? writeCsv(body) : await writeWorkbook(body) }
  }
  const bytes = await bytesOf(file, name)
  const json = await readForPage(bytes, request)
  if (json) return { json }
  if (kind.startsWith('pdf')) return withinMemory(bytes, () => readPdf(kind, bytes, most, drawing))
  return { text: officeText(bytes, kind, most) }
}

async function readPdf(kind: string, bytes: Uint8Array, most: number, drawing: Drawing = { pages: [1] }): Promise<object> {
  if (kind === 'pdf-pages') return { pages: await pdfPages(bytes) }
  if (kind === 'pdf-words') return { pages: await pdfWords(bytes) }
  if (kind === 'pdf-draw') return { pictures: await drawPdf(bytes, drawing) }
  return { text: (await pdfText(bytes, most)).slice(0, most) }
}

process.on('disconnect', () => process.exit(0))
process.on('message', async (request: Request) => {
  clearTimeout(idle)
  const { id } = request
  try {
    process.send?.({ id, ...(await answer(request)) })
  } catch (fault) {
    const isWritten = request.kind.endsWith('-write')
    // The libraries speak of stacks and offsets: that is for the log.
    const error = isWritten && !(fault instanceof Refusal) ? UNWRITABLE : reasonUnread(fault)
    process.send?.({ id, error, ...(!(fault instanceof Refusal) && { fault: String(fault) }) })
  }
  idle = armed()
})
