// Joins two changes of the same text, made in two places at once, so that neither writer loses words.

interface Edit {
  start: number
  end: number
  put: readonly string[]
}

function editOf(from: readonly string[], to: readonly string[]): Edit {
  const shorter = Math.min(from.length, to.length)
  let start = 0
  while (start < shorter && from[start] === to[start]) start++
  let same = 0
  while (same < shorter - start && from[from.length - 1 - same] === to[to.length - 1 - same]) same++
  return { start, end: from.length - same, put: to.slice(start, to.length - same) }
}

/** One text out of two versions of a place, or null when each has to stand by itself. */
type JoinVersions = (old: string, theirs: string, mine: string) => string | null

/** `between` stands between the two versions of a place that both have changed, unless `join` makes one of them. */
export function mergeParts(
  base: readonly string[],
  mine: readonly string[],
  theirs: readonly string[],
  between: readonly string[] = [],
  join?: JoinVersions,
): readonly string[] {
  const own = editOf(base, mine)
  const other = editOf(base, theirs)
  const isOnePlace = join && own.start === other.start && own.end === own.start && other.end === own.start
  const pair = isOnePlace ? null : other.end <= own.start ? [other, own] : own.end <= other.start ? [own, other] : null
  if (pair) {
    const [first, second] = pair as [Edit, Edit]
    return [...base.slice(0, first.start), ...first.put, ...base.slice(first.end, second.start), ...second.put, ...base.slice(second.end)]
  }
  const start = Math.min(own.start, other.start)
  const end = Math.max(own.end, other.end)
  const version = ({ start: from, end: to, put }: Edit) => [...base.slice(start, from), ...put, ...base.slice(to, end)]
  const [theirVersion, ownVersion] = [version(other), version(own)]
  const joined = join?.(base.slice(start, end).join(''), theirVersion.join(''), ownVersion.join('')) ?? null
  if (joined !== null) return [...base.slice(0, start), joined, ...base.slice(end)]
  const isSame = theirVersion.join('\0') === ownVersion.join('\0')
  return [...base.slice(0, start), ...theirVersion, ...(isSame ? [] : [...between, ...ownVersion]), ...base.slice(end)]
}

const startsInWord = (text: string) => /^[\p{L}\p{N}]/u.test(text)
const endsInWord = (text: string) => /[\p{L}\p{N}]$/u.test(text)

/** Both have written on from the same words, which then stand there once. */
function joinAdded(old: string, theirs: string, mine: string): string | null {
  if (!theirs.startsWith(old) || !mine.startsWith(old)) return null
  const [other, own] = [theirs.slice(old.length), mine.slice(old.length)]
  const isInWord = endsInWord(old)
  // Two words that begin alike.
  if (isInWord && startsInWord(other) && startsInWord(own)) return null
  // Whoever was in the middle of a word ends it first.
  const [first, second] = isInWord && startsInWord(own) ? [own, other] : [other, own]
  return old + first + (endsInWord(first) && startsInWord(second) ? ' ' : '') + second
}

/** `mine` is what stands on the screen here, `theirs` what came from elsewhere; both began as `base`. */
export function mergeTexts(base: string, mine: string, theirs: string): string {
  if (mine === base || mine === theirs) return theirs
  if (theirs === base) return mine
  const words = (text: string) => text.split(/(?<=\s)|(?=\s)/)
  return mergeParts(words(base), words(mine), words(theirs), ['\n'], joinAdded).join('')
}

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
