// The process that reads and draws files for the core, one after another. It ends by itself when there is nothing to do.
import { readFile } from 'node:fs/promises'
import { type Drawing, drawPdf, pdfPages, pdfText } from './pdf.ts'
import { MOST_TEXT, officeText } from './text.ts'

interface Request {
  id: number
  /** The kind of file for its text, else what to do with a PDF. */
  kind: string
  /** Where the file lies, or its bytes. */
  file: string | Uint8Array
  drawing?: Drawing
}
const IDLE_MS = 60_000
const armed = () => setTimeout(() => process.exit(0), IDLE_MS)
let idle = armed()

async function answer({ kind, file, drawing }: Request): Promise<object> {
  const bytes = typeof file === 'string' ? await readFile(file) : file
  if (kind === 'pdf-pages') return { pages: await pdfPages(bytes) }
  if (kind === 'pdf-draw') return { pictures: await drawPdf(bytes, drawing ?? { pages: [1] }) }
  return { text: kind === 'pdf' ? (await pdfText(bytes)).slice(0, MOST_TEXT) : officeText(bytes, kind) }
}

process.on('disconnect', () => process.exit(0))
process.on('message', async (request: Request) => {
  clearTimeout(idle)
  const { id } = request
  try {
    process.send?.({ id, ...(await answer(request)) })
  } catch (error) {
    process.send?.({ id, error: error instanceof Error ? error.message : String(error) })
  }
  idle = armed()
})
