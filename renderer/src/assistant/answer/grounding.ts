// What the check of an answer against the user's own material has found.
import type { ChatGrounding, GroundingSpan } from '../../../../shared/assistant/types.ts'

export type Finding = Pick<GroundingSpan, 'span' | 'reason'>
export interface SpanPiece {
  text: string
  /** Why it needs a check; absent for plain text. */
  reason?: string
}

/** The longest findings win where they overlap; each is marked wherever it stands. */
export function markFindingSpans(text: string, findings: readonly Finding[]): SpanPiece[] {
  const kept: { from: number; to: number; reason: string }[] = []
  for (const { span, reason } of [...findings].sort((a, b) => b.span.length - a.span.length)) {
    if (!span) continue
    for (let from = text.indexOf(span); from >= 0; from = text.indexOf(span, from + span.length)) {
      const to = from + span.length
      if (!kept.some((one) => from < one.to && to > one.from)) kept.push({ from, to, reason })
    }
  }
  if (!kept.length) return text ? [{ text }] : []
  const pieces: SpanPiece[] = []
  let at = 0
  for (const { from, to, reason } of kept.sort((a, b) => a.from - b.from)) {
    if (from > at) pieces.push({ text: text.slice(at, from) })
    pieces.push({ text: text.slice(from, to), reason })
    at = to
  }
  return at < text.length ? [...pieces, { text: text.slice(at) }] : pieces
}

export function groundingNote(review: Pick<ChatGrounding, 'repaired' | 'flagged'> | null | undefined): string | null {
  const [repaired, flagged] = [review?.repaired.length ?? 0, review?.flagged.length ?? 0]
  const parts = [
    repaired === 1 && 'one detail your documents do not support was taken out',
    repaired > 1 && `${repaired} details your documents do not support were taken out`,
    flagged === 1 && 'one detail is not in your documents: check it before relying on this',
    flagged > 1 && `${flagged} details are not in your documents: check them before relying on this`,
  ].filter((part) => part !== false)
  const said = parts.join('; ')
  return said ? `${said.charAt(0).toUpperCase()}${said.slice(1)}.` : null
}
