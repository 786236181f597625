// Source numbers in an answer: "[2]" or "[1, 3]".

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

export const citedNumbers = (text: string): ReadonlySet<string> =>
  new Set((splitCitationMarkers(text) ?? []).flatMap((piece) => (piece.type === 'citation' ? [piece.n] : [])))
