// Office files: written and read as the process beside the core does it.
import { setFlagsFromString } from 'node:v8'
import { columnLetters } from '../shared/sheets/address.ts'
import { normalizeSheetBody } from '../shared/sheets/body.ts'
import { migrateSlidesBody } from '../shared/slides/deck.ts'
import { defaultPageSetup } from '../shared/writing/pageSetup.ts'
import { readSlides } from '../worker/documents/slides/read.ts'
import { writeSlides } from '../worker/documents/slides/write.ts'
import { readWord } from '../worker/documents/word/read.ts'
import { writeWord } from '../worker/documents/word/write.ts'
import { readWorkbook } from '../worker/documents/workbook/read.ts'
import { writeWorkbook } from '../worker/documents/workbook/write.ts'
import type { Row } from './row.ts'

export const title = 'Office files'

/** The core has it, that process has not: the readers' long patterns are thirty times slower with it. */
const GUARD = 'enable-experimental-regexp-engine-on-excessive-backtracks'

export async function run(): Promise<Row[]> {
  setFlagsFromString(`--no-${GUARD}`)
  const rows: Row[] = []
  const time = async <T>(name: string, target: number, work: () => T | Promise<T>): Promise<T> => {
    const start = performance.now()
    const result = await work()
    rows.push({ name, value: performance.now() - start, unit: 'ms', target })
    return result
  }
  const words = 'The kiln needs two days to cool before anyone opens its door, and nobody ever waits that long. '
  const page = `<h2>Firing</h2>${`<p>${words.repeat(4)}<strong>Wait</strong> for it.</p>`.repeat(7)}<ul><li><p>Cones</p></li><li><p>Shelves</p></li></ul>`
  const document = { html: page.repeat(75), title: 'Long', page: defaultPageSetup(), files: {} }
  const word = await time('Writing a Word file of 75 pages', 1000, () => writeWord(document))
  await time('Reading it back', 1000, () => readWord(word))

  const columns = Array.from({ length: 20 }, (_, c) => columnLetters(c))
  const cells = Array.from({ length: 20_000 }, (_, r) =>
    columns.map((_, c) => (c === 0 ? `Item ${r}` : c === 1 ? `=C${r + 1}*2` : String(r * c * 1.5))),
  )
  const body = normalizeSheetBody({ version: 2, sheets: [{ name: 'Big', columns, rows: cells }], activeSheet: 0 })
  const workbook = await time('Writing a workbook of 400,000 cells', 3500, () => writeWorkbook(body))
  await time('Reading it back', 1500, () => readWorkbook(workbook, 'big.xlsx'))

  const slides = Array.from({ length: 100 }, (_, k) => ({ id: `s${k}`, title: `Slide ${k}`, bullets: [words, words, words] }))
  const deck = await time('Writing a deck of 100 slides', 1000, () =>
    writeSlides({ deck: migrateSlidesBody({ slides }), title: 'Deck', files: {} }),
  )
  await time('Reading it back', 1000, () => readSlides(deck))
  setFlagsFromString(`--${GUARD}`)
  return rows
}
