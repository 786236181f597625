// Joins two changes of one widget's content, made in two places at once.
import { joinTexts, mergeTexts } from '../../../../shared/mergeTexts.ts'
import { mergeContent } from '../../../../shared/sync/mergeContent.ts'

/** For trees and lists in which each element has an id: what both have added stays, as the core does it. */
export const mergeElements = (base: string, mine: string, theirs: string): string => mergeContent(base, mine, theirs)?.content ?? mine

/** For a short text that is typed in a field of its own and stored now and then: `known` is what the field had stored last. */
export const besideOthers = (known: string, typed: string, stored: string): string => joinTexts(known, typed, stored, ' / ').text

/** For content that is a JSON object: each of its fields keeps the change that was made to it. */
export function mergeFields(base: string, mine: string, theirs: string): string {
  try {
    const [before, own, other] = [base, mine, theirs].map((text) => JSON.parse(text || '{}') as Record<string, unknown>)
    if (!before || !own || !other) return mine
    const merged = { ...other }
    for (const [key, value] of Object.entries(own)) {
      const old = before[key]
      if (JSON.stringify(value) === JSON.stringify(old)) continue
      const theirValue = other[key]
      const areTexts = typeof value === 'string' && typeof theirValue === 'string'
      merged[key] = areTexts ? mergeTexts(typeof old === 'string' ? old : '', value, theirValue) : value
    }
    return JSON.stringify(merged)
  } catch {
    return mine
  }
}
