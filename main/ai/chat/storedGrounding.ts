// What the review of an answer found, as it is kept with the answer.
import { FINDING_KINDS } from '../../../shared/ai/events.ts'
import type { ChatGrounding, GroundingSpan } from '../../../shared/assistant/types.ts'
import { isObject } from '../../../shared/records/common.ts'

const CONFIDENCES = ['high', 'medium', 'low'] as const

function readSpans(value: unknown): GroundingSpan[] {
  return (Array.isArray(value) ? value : []).filter(isObject).flatMap(({ span, kind, confidence, reason }) => {
    const known = FINDING_KINDS.find((name) => name === kind)
    const sure = CONFIDENCES.find((name) => name === confidence)
    return typeof span === 'string' && span && known && sure
      ? [{ span, kind: known, confidence: sure, reason: typeof reason === 'string' ? reason : '' }]
      : []
  })
}

/** null when it says nothing. */
export function normalizeStoredGrounding(value: unknown): ChatGrounding | null {
  if (!isObject(value) || (value.path !== 'local' && value.path !== 'cloud')) return null
  const repaired = readSpans(value.repaired)
  const flagged = readSpans(value.flagged)
  return repaired.length || flagged.length ? { path: value.path, repaired, flagged } : null
}
