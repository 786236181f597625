// What the folders of the table add to it: views, filters, the import of files.
import type { TablePart } from './types.ts'

const files = import.meta.glob<{ part: TablePart }>('./*/part.tsx', { eager: true })
let all: TablePart | undefined

/** Read at the first question, not while the files still load each other. */
export function tableParts(): TablePart {
  const parts = Object.values(files).map(({ part }) => part)
  all ??= Object.assign({}, ...parts, { views: Object.assign({}, ...parts.map(({ views }) => views)) }) as TablePart
  return all
}
