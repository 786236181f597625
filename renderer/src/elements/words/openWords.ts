// The words that are being typed on a page, as the strips and the commands of its editor see them.
import type { TextRange } from '../../../../shared/slides/text.ts'
import type { LineLook, RunLook } from './schema.ts'

export interface OpenWords {
  /** The element that they stand in. */
  readonly id: string
  /** Something was typed since it was opened. */
  readonly hasWritten: boolean
  /** Of what is marked, or of what would be typed next. */
  readonly look: RunLook
  readonly line: LineLook
  /** Puts what was typed into the page. */
  write: () => void
  restyle: (look: RunLook, run?: string) => void
  restyleLines: (look: LineLook) => void
}

const BEFORE = /[\p{L}\p{N}_'’-]*$/u
const AFTER = /^[\p{L}\p{N}_'’-]*/u
/** The word in which the caret stands; none at its edges, where the next one may begin. */
export function wordAt(text: string, at: number): TextRange | null {
  const before = BEFORE.exec(text.slice(0, at))?.[0].length ?? 0
  const after = AFTER.exec(text.slice(at))?.[0].length ?? 0
  return before && after ? { start: at - before, end: at + after } : null
}
