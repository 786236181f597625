// Finds words or a pattern in one text.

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

function compile(pattern: string, caseSensitive: boolean | undefined): RegExp | null {
  try {
    return pattern ? new RegExp(pattern, caseSensitive ? 'g' : 'gi') : null
  } catch {
    return null
  }
}
export const isValidSearchPattern = (pattern: string, caseSensitive?: boolean): boolean => compile(pattern, caseSensitive) !== null

export function findRegexMatches(text: string, pattern: string, caseSensitive?: boolean): TextMatch[] {
  const expression = compile(pattern, caseSensitive)
  const matches: TextMatch[] = []
  if (!expression) return matches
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
  if (!options.caseSensitive && !fold) return findRegexMatches(text, query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')).filter(isWhole)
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
