// What the page gets of a file. It leaves this process as text: the core hands it on as it is, and is not busy for seconds with
// whatever a file may hold.
import { type Region, settleBlock } from '../../shared/sheets/typedText.ts'
import { normalizePageSetup } from '../../shared/writing/pageSetup.ts'

export interface PageRequest {
  kind: string
  /** Says what a file is that its bytes do not tell. */
  name?: string
  /** Of a Word file whose reader has a place for them. */
  takesComments?: boolean
  /** What becomes of a text. */
  targetKind?: string
  /** Of the user, who writes dates and amounts as plain text has them. */
  region?: Region
}

type Read = (bytes: Uint8Array, request: PageRequest) => Promise<object>
const READERS: Readonly<Record<string, Read>> = {
  async 'word-read'(bytes, { takesComments = false }) {
    const { page, ...text } = await (await import('./word/read.ts')).readWord(bytes, { takesComments })
    return { ...text, ...(page !== undefined && { page: normalizePageSetup(page) }) }
  },
  async 'slides-read'(bytes) {
    const { skippedShapes, ...deck } = (await import('./slides/read.ts')).readSlides(bytes)
    return { ...deck, ...(skippedShapes > 0 && { skippedShapes }) }
  },
  async 'workbook-read'(bytes, { name = '', region }) {
    const { written, ...read } = (await import('./workbook/read.ts')).readWorkbook(bytes, name)
    if (!region || !written) return read
    const decimalComma = region.decimalComma || written.decimalComma
    const sheets = read.body.sheets.map((sheet) => ({ ...sheet, rows: settleBlock(sheet.rows, { ...region, decimalComma }) }))
    return { ...read, body: { ...read.body, sheets }, isSettled: true }
  },
  'grid-read': async (bytes, { name = '' }) => (await import('./workbook/readGrid.ts')).readGrid(bytes, name),
  'sheet-read': async (bytes) => (await import('./workbook/readFirst.ts')).readFirstSheet(bytes),
  'draft-read': async (bytes, { name = '', targetKind = 'page' }) =>
    (await import('./draft/readDraft.ts')).readDraft(bytes, name, targetKind),
}

export async function readForPage(bytes: Uint8Array, request: PageRequest): Promise<Uint8Array | undefined> {
  const read = Object.hasOwn(READERS, request.kind) ? READERS[request.kind] : undefined
  return read && Buffer.from(JSON.stringify(await read(bytes, request)))
}
