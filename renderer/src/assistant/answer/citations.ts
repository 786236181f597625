// Source numbers in an answer: "[2]" or "[1, 3]".

import { sentencesOf } from '../../lib/sentences.ts'

export type CitationPiece = { type: 'text'; text: string } | { type: 'citation'; n: string }
const MARKER = /\[(\d{1,3}(?:\s*,\s*\d{1,3})*)\](?!\()/g

/** null when nothing is cited. */
export function splitCitationMarkers(text: string): CitationPiece[] | null {
  const pieces: CitationPiece[] = []
  let from = 0
  for (const match of text.matchAll(MARKER)) {
    if (match.index > from) pieces.push({ type: 'text', text: text.slice(from, match.index) })
    for (const n of match[1]?.split(',') ?? []) pieces.push({ type: 'citation', n: String(Number(n)) })
    from = match.index + match[0].length
  }
  if (!pieces.length) return null
  if (from < text.length) pieces.push({ type: 'text', text: text.slice(from) })
  return pieces
}

/** What an answer says before one of its markers, back to the marker or the sentence before. */
export function claimBefore(marker: Element): string {
  const block = marker.closest('p, li, td, th') ?? marker
  const earlier = [...block.querySelectorAll('[data-citation]')].filter((one) => one.compareDocumentPosition(marker) & 4).reverse()
  const range = document.createRange()
  for (const start of [...earlier, null]) {
    if (start) range.setStartAfter(start)
    else range.setStart(block, 0)
    range.setEndBefore(marker)
    const text = range.toString().trim()
    if (/[\p{L}\p{N}]/u.test(text)) return sentencesOf(text).at(-1)?.segment ?? text
  }
  return ''
}

export const citedNumbers = (text: string): ReadonlySet<string> =>
  new Set((splitCitationMarkers(text) ?? []).flatMap((piece) => (piece.type === 'citation' ? [piece.n] : [])))
