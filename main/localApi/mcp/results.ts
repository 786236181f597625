// The answers of tools, kept to a length that agents can take, and lists that tell how to go on.
import { cutText } from '../../../shared/cutText.ts'
import { num } from './arguments.ts'
import type { Arguments, ToolResult } from './types.ts'

export const RESULT_CHAR_CAP = 60_000
const CUT_NOTE = '[… truncated — the rest lives in Ombrix]'
/** For the notes below a list. */
const NOTE_ROOM = 400
const FURTHEST_OFFSET = 1_000_000

export const text = (words: string): ToolResult => ({ content: [{ type: 'text', text: words }] })
export const toolError = (sentence: string): ToolResult => ({ ...text(sentence), isError: true })
/** The answer of a write that made or changed one record. */
export const written = (id: string, words: string): ToolResult => ({ ...text(words), structuredContent: { id } })

export function capText(words: string, max = RESULT_CHAR_CAP, note = CUT_NOTE): string {
  return words.length > max ? `${cutText(words, max)}\n${note}` : words
}

/** Half an emoji makes strict clients refuse the whole reply. */
export const wellFormed = (words: string): string => words.replace(/\p{Surrogate}/gu, '\ufffd')

export const plural = (count: number, one: string): string => (count === 1 ? one : `${one}s`)

/** Takes entries while there is room for them, so that a list never ends within one and its note is never cut off. */
export class Room {
  private left: number
  readonly kept: string[] = []
  constructor(used = 0) {
    this.left = RESULT_CHAR_CAP - NOTE_ROOM - used
  }
  /** False: it does not fit any more. The first one always does, cut where it has to be. */
  take(entry: string, between = 1): boolean {
    const size = entry.length + between
    if (size > this.left && this.kept.length) return false
    this.kept.push(capText(entry, Math.max(0, this.left)))
    this.left -= size
    return true
  }
}

interface PageOptions<T> {
  usual: number
  most: number
  line(row: T): string
  /** What stands above the rows. */
  head?: string
}
/** One page of a list, with a note that says where the next begins. */
export function page<T>(rows: readonly T[], args: Arguments, { usual, most, line, head = '' }: PageOptions<T>): string {
  const limit = num(args.limit, usual, 1, most)
  const offset = num(args.offset, 0, 0, FURTHEST_OFFSET)
  const room = new Room(head.length)
  for (const row of rows.slice(offset, offset + limit)) if (!room.take(line(row))) break
  return head + room.kept.join('\n') + pageNote(offset, offset + room.kept.length, rows.length)
}

function pageNote(offset: number, shown: number, total: number): string {
  if (shown < total) return `\n\n(Showing ${offset + 1}–${shown} of ${total}. For the next page, call this again with offset=${shown}.)`
  return offset === 0 ? '' : `\n\n(${total} in total; showing ${offset + 1}–${shown}.)`
}
