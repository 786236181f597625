// The content of one work widget that was written in at two places before either knew of the other: words of both stay.
import { carryOver } from '../carryOver.ts'
import { withEmptied, withoutEmptied } from '../liveDocuments/emptiedParagraphs.ts'
import { isKeyed } from '../liveDocuments/keyedLists.ts'
import { mergeJoining, mergeLists } from '../liveDocuments/mergeBodies.ts'
import { mergePlainLines } from '../liveDocuments/plainLines.ts'
import { type JoinedTexts, joinLines, joinTexts } from '../mergeTexts.ts'
import { isUnnamed } from '../mindmap/content.ts'
import { isObject, parseJson } from '../records/common.ts'

/** In which people write: what was written in one weighs more than that somebody deleted it. */
export const WRITTEN_KINDS = [
  ...['sticky', 'note', 'markdown', 'page', 'living-doc', 'card', 'custom-block', 'field'],
  ...['task-list', 'mindmap', 'diagram', 'scratchpad'],
]
/** Two people's changes stay side by side. The content of all others is an id, or settings that belong together. */
export const JOINED_KINDS = [
  ...WRITTEN_KINDS,
  // These may also change by themselves.
  ...['shape', 'gallery', 'streamdeck', 'custom', 'agent', 'metrics', 'stat-card'],
]

/** Fields with words that people write, and what stands between two versions that do not go together. */
const WORDS: Readonly<Record<string, string>> = { label: ' / ', title: ' / ', body: '\n', text: '\n', rationale: '\n', instruction: '\n' }

export interface MergedContent {
  content: string
  /** Both changed the same words: the two versions stand one after the other. */
  areApart: boolean
}

/** Null where they cannot be put together: then the later one holds as a whole. */
export function mergeContent(base: string, later: string, earlier: string): MergedContent | null {
  const [old, first, second] = [base, later, earlier].map((text) => (text.startsWith('{') ? parseJson(text) : null))
  if (!old && !first && !second) {
    const { text, areApart } = joinTexts(base, later, earlier)
    return { content: text, areApart }
  }
  // Both may have begun in a new one.
  if (!isObject(old ?? {}) || (!old && base) || !isObject(first) || !isObject(second)) return null
  let areApart = false
  const join = (...texts: Parameters<typeof joinTexts>) => {
    const joined = joinTexts(...texts)
    areApart ||= joined.areApart
    return joined.text
  }
  const content = mergeElements(old ?? {}, first, second, { join, keepWritten: (_, one, other) => one ?? other })
  return { content: JSON.stringify(content), areApart }
}

/** The same for a content that lacks what others are about to send: of an element that it has not, only the own words go there. */
export function carryContent(from: unknown, now: unknown, onto: unknown): unknown {
  const keepWritten = (old: unknown, own: unknown, other: unknown) =>
    own === undefined ? other : mergeElements(old, own, withoutWords(old), ways)
  const ways = { join: carryOver, keepWritten, isCarried: true }
  return mergeElements(from, now, onto, ways)
}

function withoutWords(element: unknown): unknown {
  if (!isObject(element)) return element
  const empty = (field: string, value: unknown) => (typeof value === 'string' && field in WORDS ? '' : isKeyed(value) ? [] : value)
  return Object.fromEntries(
    Object.entries(element).map(([field, value]) => [field, isObject(value) ? withoutWords(value) : empty(field, value)]),
  )
}

interface Ways {
  join(...texts: Parameters<typeof joinTexts>): JoinedTexts['text']
  /** One side removed the element, the other has written in it. */
  keepWritten(old: unknown, first: unknown, second: unknown): unknown
  /** The second one lacks words of the old one that others are about to send. */
  isCarried?: boolean
}
/** Words are joined; of any other value that both have changed, the first one's holds. */
function mergeElements(old: unknown, first: unknown, second: unknown, ways: Ways, field = ''): unknown {
  if (isSame(first, second) || isSame(second, old)) return first
  if (isSame(first, old)) return second
  const merge = (...values: [old: unknown, first: unknown, second: unknown]) => mergeElements(...values, ways)
  if (isKeyed(first) && isKeyed(second)) return mergeLists(isKeyed(old) ? old : [], first, second, { merge, keepWritten: ways.keepWritten })
  if (Array.isArray(first) && Array.isArray(second)) return mergeParagraphs(Array.isArray(old) ? old : [], first, second, ways)
  if (isObject(first) && isObject(second)) {
    const before = isObject(old) ? old : {}
    const fields = [...new Set([...Object.keys(first), ...Object.keys(second)])]
    const nameOf = (key: string) => (key === 'value' && isTyped(first) ? 'text' : key)
    const merged = fields.map((key) => [key, mergeElements(before[key], first[key], second[key], ways, nameOf(key))] as const)
    return Object.fromEntries(merged.filter(([, value]) => value !== undefined))
  }
  const between = WORDS[field]
  if (between === undefined || typeof first !== 'string' || typeof second !== 'string') return first === undefined ? second : first
  // Of an idea that was made since, one version may still have the words it was made with.
  const begun = typeof old === 'string' ? old : [first, second].find((label) => isUnnamed({ label }))
  return ways.join(begun ?? startOfBoth(first, second), first, second, between)
}

/** Of pages: two who write in one paragraph both keep their words. */
function mergeParagraphs(old: unknown[], first: unknown[], second: unknown[], { join, isCarried }: Ways): unknown[] {
  const ways = { added: () => null, changed: (...texts: [string, string, string]) => join(...texts, ' / '), lines: joinLines }
  if (!isCarried) return mergeJoining(old, first, second, ways).body
  const lines = mergePlainLines(old, first, second, carryOver)
  return lines ?? withoutEmptied(mergeJoining(old, first, withEmptied(old, second), { ...ways, lines: undefined }).body)
}

/** The words of one field or cell, where nothing tells what either already had of the other. */
export function joinField(old: string, first: string, second: string): JoinedTexts {
  // Written and taken away again, or not touched at all.
  if (first === old || second === old) return { text: first === old ? second : first, areApart: false }
  if (first.includes(second) || second.includes(first)) return { text: first.length > second.length ? first : second, areApart: false }
  const start = startOfBoth(first, second)
  // The same comma is no word of the other's.
  const goesOn = start.startsWith(old) && /[\p{L}\p{N}]/u.test(start.slice(old.length))
  return joinTexts(goesOn ? start : old, first, second, ' / ')
}

/** A field of a form, or one of its own, into which people write words. */
const isTyped = ({ type, def }: Record<string, unknown>): boolean => /^text/.test(String(isObject(def) ? def.type : type))

const isSame = (a: unknown, b: unknown): boolean =>
  a === b || (typeof a === 'object' && typeof b === 'object' && JSON.stringify(a) === JSON.stringify(b))

/** One of them went on from the other's words before these had come as a row: they stand there once. */
function startOfBoth(first: string, second: string): string {
  const [words, others] = [first, second].map((text) => text.split(/(?<=\s)(?=\S)/)) as [string[], string[]]
  const end = words.findIndex((word, at) => word.trimEnd() !== others[at]?.trimEnd())
  return words
    .slice(0, end < 0 ? words.length : end)
    .join('')
    .trimEnd()
}
