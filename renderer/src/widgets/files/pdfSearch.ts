// Looks for words on the pages of a PDF, whose lines are cut into pieces wherever the program that wrote it pleased.
import type { PdfRun } from '../../../../shared/records/pdf.ts'

export interface Part {
  run: number
  from: number
  to: number
}
/** The pieces that hold it, in order. */
export interface Match {
  page: number
  parts: readonly Part[]
}

const folded = (text: string) => text.replace(/\s/g, ' ').toLowerCase()

export function findInPdf(pages: readonly (readonly PdfRun[])[], query: string): Match[] {
  const wanted = folded(query.trim())
  return wanted ? pages.flatMap((runs, page) => findOnPage(runs, wanted).map((parts) => ({ page, parts }))) : []
}

function findOnPage(runs: readonly PdfRun[], wanted: string): Part[][] {
  const starts: number[] = []
  let text = ''
  for (const run of runs) {
    starts.push(text.length)
    text += folded(run.text) + (run.ends ? ' ' : '')
  }
  const found: Part[][] = []
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + wanted.length)) {
    const end = at + wanted.length
    const parts = runs.flatMap((run, index) => {
      const start = starts[index] ?? 0
      const [from, to] = [Math.max(0, at - start), Math.min(run.text.length, end - start)]
      return from < to ? [{ run: index, from, to }] : []
    })
    if (parts.length) found.push(parts)
  }
  return found
}
