// The many forms of a link in a flowchart: "-->", "-. text .->", "== text ==>", "~~~", "o--x".
import type { ArrowKind } from '../types.ts'
import { cleanMermaidLabel } from './text.ts'

/** A statement and how far it has been read. */
export interface Cursor {
  text: string
  at: number
}

/**
 * A head that is missing is 'none', never undefined, and a link without text has the label ''.
 */
export interface MermaidLink {
  kind: 'solid' | 'dotted' | 'thick' | 'invisible'
  start: ArrowKind
  end: ArrowKind
  label: string
}

/** Matches at the cursor and moves past the match. */
export function take({ text, at }: Cursor, pattern: RegExp): RegExpExecArray | undefined {
  // The pattern must be sticky: lastIndex then ties the match to exactly this position, where a
  // plain pattern would ignore it and search from the beginning.
  pattern.lastIndex = at
  return pattern.exec(text) ?? undefined
}

/**
 * The result tells whether there was any space, which decides if "o" or "x" may be a head in
 * parseLinkToken and if "--" may open a text in takeInnerLabel.
 */
export function skipSpace(cursor: Cursor): boolean {
  const from = cursor.at
  while (/\s/.test(cursor.text[cursor.at] ?? '')) cursor.at++
  return cursor.at > from
}

const HEADS: Record<string, ArrowKind> = { '>': 'arrow', '<': 'arrow', o: 'circle', x: 'bar' }
/**
 * The groups are, in order: start head, solid, thick, dotted, invisible, and the "-." that opens a
 * dotted text, which counts only before a space.
 */
const BODY = /([<ox]?)(?:(--+)|(==+)|(-\.+-)|(~~~+)|(-\.)(?=\s))/y
const WORD = /\w/

/** The head at the cursor. A letter that begins a word belongs to the next shape. */
function takeEnd(cursor: Cursor): ArrowKind {
  const char = cursor.text[cursor.at] ?? ''
  const isHead = char === '>' || ((char === 'o' || char === 'x') && !WORD.test(cursor.text[cursor.at + 1] ?? ''))
  if (!isHead) return 'none'
  cursor.at++
  return HEADS[char] ?? 'none'
}

export function parseLinkToken(cursor: Cursor): MermaidLink | undefined {
  const start = cursor.at
  const spaced = skipSpace(cursor)
  const found = take(cursor, BODY)
  const marker = found?.[1] ?? ''
  // In "A x--x B" the space makes the first "x" a head; without one, a letter is refused. The
  // cursor goes back, so that the caller can try something else from the same place.
  if (!found || (WORD.test(marker) && !spaced)) {
    cursor.at = start
    return undefined
  }
  // The match itself leaves cursor.at alone, so its length is added here.
  cursor.at += found[0].length
  const [, , solid, thick, , invisible, opening] = found
  const link: MermaidLink = {
    kind: thick ? 'thick' : invisible ? 'invisible' : solid ? 'solid' : 'dotted',
    start: HEADS[marker] ?? 'none',
    end: 'none',
    label: '',
  }
  if (opening) {
    // "-. text .->"
    const end = cursor.text.indexOf('.-', cursor.at)
    if (end < 0) {
      cursor.at = start
      return undefined
    }
    // Extra dots belong to the stroke: in "-. text ..->" the search stops at the second dot and
    // the first is cut off here.
    link.label = cleanMermaidLabel(cursor.text.slice(cursor.at, end).replace(/\.+$/, ''))
    cursor.at = end + 2
    link.end = takeEnd(cursor)
  } else {
    link.end = takeEnd(cursor)
    // Only exactly two strokes can open a text; "---" and "===" are whole links.
    if (link.end === 'none' && (solid === '--' || thick === '==')) takeInnerLabel(cursor, link, solid ?? thick ?? '')
  }
  const barred = takeBarLabel(cursor)
  if (barred !== undefined) link.label = barred
  return link
}

/** "-- text -->": the text runs to the next run of the same strokes. */
function takeInnerLabel(cursor: Cursor, link: MermaidLink, stroke: string): void {
  const from = cursor.at
  const next = { ...cursor }
  // Works on a copy, so a "--" without text behind it leaves the real cursor where it was. At the
  // end of the statement the fallback '>' gives up too.
  if (!skipSpace(next) || /[>|-]/.test(next.text[next.at] ?? '>')) return
  const end = cursor.text.indexOf(stroke, next.at)
  if (end < 0) return
  cursor.at = end
  while (cursor.text[cursor.at] === stroke[0]) cursor.at++
  link.label = cleanMermaidLabel(cursor.text.slice(from, end))
  link.end = takeEnd(cursor)
}

function takeBarLabel(cursor: Cursor): string | undefined {
  const next = { ...cursor }
  skipSpace(next)
  if (next.text[next.at] !== '|') return undefined
  const quoted = take({ text: next.text, at: next.at + 1 }, /\s*"([^"]*)"\s*\|/y)
  // The quoted match begins one after the bar and includes the closing bar: for |"a"| at 0 it is 4
  // long, so end is 4, the closing bar itself. Quotes let the text hold bars of its own.
  const end = quoted ? next.at + quoted[0].length : next.text.indexOf('|', next.at + 1)
  if (end < 0) return undefined
  cursor.at = end + 1
  return cleanMermaidLabel(quoted?.[1] ?? next.text.slice(next.at + 1, end))
}
