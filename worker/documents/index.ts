// The process that reads, draws and writes files for the core, one after another. It ends by itself when there is nothing to do.
import { readFile, stat } from 'node:fs/promises'
import type { SheetBody } from '../../shared/sheets/body.ts'
import { type Drawing, drawPdf, pdfPages, pdfText, pdfWords } from './pdf.ts'
import type { SlidesFile } from './slides/write.ts'
import { MOST_TEXT, officeText } from './text.ts'
import { Refusal } from './unpack.ts'
import { withinMemory } from './withinMemory.ts'
import type { WordDocument } from './word/write.ts'

interface Request {
  id: number
  /** The kind of file for its text, else what to do. */
  kind: string
  /** Where the file lies, or its bytes. */
  file: string | Uint8Array
  drawing?: Drawing
  document?: WordDocument
  slides?: SlidesFile
  workbook?: SheetBody
  /** Says what a file is that its bytes do not tell. */
  name?: string
  /** Of a Word file that becomes a document of its own. */
  takesComments?: boolean
}

const IDLE_MS = 60_000
const MOST_FILE_BYTES = 256 * 1024 * 1024
const DAMAGED = 'it may be damaged, or of another kind than its name says'
const UNWRITABLE = 'something in it cannot be written to such a file'
const armed = () => setTimeout(() => process.exit(0), IDLE_MS)
let idle = armed()

async function answer({ kind, file, drawing, document, slides, workbook, name = '', takesComments = false }: Request): Promise<object> {
  if (kind === 'word-write' && document) return { file: await (await import('./word/write.ts')).writeWord(document) }
  if (kind === 'slides-write' && slides) return { file: await (await import('./slides/write.ts')).writeSlides(slides) }
  if (workbook) {
    const { writeCsv, writeWorkbook } = await import('./workbook/write.ts')
    return { file: kind === 'csv-write' ? writeCsv(workbook) : await writeWorkbook(workbook) }
  }
  if (typeof file === 'string' && (await stat(file)).size > MOST_FILE_BYTES) throw new Refusal('it is larger than 256 MB')
  const bytes = typeof file === 'string' ? await readFile(file) : file
  if (kind === 'word-read') return { document: await (await import('./word/read.ts')).readWord(bytes, { takesComments }) }
  if (kind === 'slides-read') return { deck: (await import('./slides/read.ts')).readSlides(bytes) }
  if (kind === 'workbook-read') return { workbook: (await import('./workbook/read.ts')).readWorkbook(bytes, name) }
  if (kind === 'grid-read') return { grid: (await import('./workbook/readGrid.ts')).readGrid(bytes, name) }
  if (kind === 'sheet-read') return { sheet: (await import('./workbook/readFirst.ts')).readFirstSheet(bytes) }
  if (kind.startsWith('pdf')) return withinMemory(bytes, () => readPdf(kind, bytes, drawing))
  return { text: officeText(bytes, kind) }
}

async function readPdf(kind: string, bytes: Uint8Array, drawing: Drawing = { pages: [1] }): Promise<object> {
  if (kind === 'pdf-pages') return { pages: await pdfPages(bytes) }
  if (kind === 'pdf-words') return { pages: await pdfWords(bytes) }
  if (kind === 'pdf-draw') return { pictures: await drawPdf(bytes, drawing) }
  return { text: (await pdfText(bytes)).slice(0, MOST_TEXT) }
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
    const error = fault instanceof Refusal ? fault.message : isWritten ? UNWRITABLE : DAMAGED
    process.send?.({ id, error, ...(!(fault instanceof Refusal) && { fault: String(fault) }) })
  }
  idle = armed()
})
