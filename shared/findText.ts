// Finds words or a pattern in one text. No pattern can hold up the window: those that could are refused.
import { linearPattern } from './linearPattern.ts'

export interface SearchOptions {
  caseSensitive?: boolean
  /** Without effect on patterns. */
  wholeWord?: boolean
  regex?: boolean
}
export interface TextMatch {
  start: number
  end: number
}

const MOST_STEPS = 200_000

export const isWordChar = (character: string | undefined): boolean => character !== undefined && /^\w$/.test(character)

const ENDLESS = 'This pattern could take forever. Leave out look-around and back-references, and repeat groups at most 16 times.'

type Compiled = { expression: RegExp; refusal: null } | { expression: null; refusal: string }

function compile(pattern: string, caseSensitive: boolean): Compiled {
  try {
    new RegExp(pattern)
  } catch {
    return { expression: null, refusal: 'This is not a regular expression.' }
  }
  const linear = linearPattern(pattern, !caseSensitive)
  return linear === null ? { expression: null, refusal: ENDLESS } : { expression: new RegExp(linear, 'g'), refusal: null }
}

let latest: { pattern: string; caseSensitive: boolean; compiled: Compiled } | undefined
/** The same question is asked of thousands of texts, one after the other. */
function compiledOnce(pattern: string, caseSensitive = false): Compiled {
  if (latest?.pattern !== pattern || latest.caseSensitive !== caseSensitive)
    latest = { pattern, caseSensitive, compiled: compile(pattern, caseSensitive) }
  return latest.compiled
}

/** Why nothing can be searched by this pattern, as a sentence; null when it can. */
export const refusalOfPattern = (pattern: string, caseSensitive?: boolean): string | null => compiledOnce(pattern, caseSensitive).refusal
export const isValidSearchPattern = (pattern: string, caseSensitive?: boolean): boolean =>
  pattern !== '' && refusalOfPattern(pattern, caseSensitive) === null

export function findRegexMatches(text: string, pattern: string, caseSensitive?: boolean): TextMatch[] {
  const { expression } = compiledOnce(pattern, caseSensitive)
  return expression && pattern ? matchesOf(text, expression) : []
}

function matchesOf(text: string, expression: RegExp): TextMatch[] {
  const matches: TextMatch[] = []
  expression.lastIndex = 0
  for (let steps = 0; steps <= MOST_STEPS; steps++) {
    const match = expression.exec(text)
    if (!match) break
    // An empty match would be found again and again.
    if (match[0]) matches.push({ start: match.index, end: match.index + match[0].length })
    else expression.lastIndex++
  }
  return matches
}

export function findTextMatches(text: string, query: string, options: SearchOptions = {}): TextMatch[] {
  if (!query) return []
  if (options.regex) return findRegexMatches(text, query, options.caseSensitive)
  // A few letters have another length in lower case, which would shift every match behind them.
  const lower = text.toLowerCase()
  const fold = !options.caseSensitive && lower.length === text.length
  if (!options.caseSensitive && !fold)
    return matchesOf(text, new RegExp(query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'gi')).filter(isWhole)
  const where = fold ? lower : text
  const what = fold ? query.toLowerCase() : query
  const matches: TextMatch[] = []
  let at = where.indexOf(what)
  while (at >= 0) {
    const match = { start: at, end: at + what.length }
    const fits = isWhole(match)
    if (fits) matches.push(match)
    at = where.indexOf(what, fits ? match.end : at + 1)
  }
  return matches

  function isWhole({ start, end }: TextMatch): boolean {
    return !options.wholeWord || (!isWordChar(text[start - 1]) && !isWordChar(text[end]))
  }
}
