// How a typed query is compared with titles and texts: without regard to case and accents, in any script.
import { BARE_ID } from '../../../shared/contentText/searchText.ts'
import { mentionsInWords } from '../../../shared/mentions/mentions.ts'
import { parseJson } from '../../../shared/records/common.ts'
import { fold } from '../ranking/fold.ts'

/** For each sign of the folded text its place in the text itself. */
function foldedPlaces(text: string): { folded: string; places: number[] } {
  const places: number[] = []
  let folded = ''
  let place = 0
  for (const sign of text) {
    const part = fold(sign)
    if (!part && places.length === 0) places.push(0)
    for (let k = 0; k < part.length; k++) places.push(place)
    folded += part
    place += sign.length
  }
  return { folded, places: [...places, text.length] }
}

/** Where a folded query stands in a text, in the text's own counting. */
function findFolded(text: string, query: string): [start: number, end: number] | null {
  const folded = fold(text)
  const at = folded.indexOf(query)
  if (at < 0) return null
  if (folded.length === text.length) return [at, at + query.length]
  const { folded: signs, places } = foldedPlaces(text)
  const start = signs.indexOf(query)
  return start < 0 ? [0, 0] : [places[start] ?? 0, places[start + query.length] ?? text.length]
}

const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()

/** Values that say how something looks or is stored, never what it says. */
const UNSAID = new Set(
  (
    'type id kind color colour accent fill stroke bgFill icon shape src href fileId widgetId tableId snippetId commentId columnId ts align textAlign ' +
    'lineHeight fontFamily fontSize language version scope filter mode layout view status checked createdAt updatedAt mimeType ' +
    'selectedId viewRootId xColumnId agg'
  ).split(' '),
)

/** The words in stored content of any form: rich text, a widget's JSON, a table's cells or plain text. */
export function contentToText(raw: string | null | undefined, unsaid: ReadonlySet<string> = UNSAID): string {
  // Some widgets hold only the id of what they show.
  if (!raw || BARE_ID.test(raw)) return ''
  const first = raw.trimStart()[0] ?? ''
  const value = first && '{["'.includes(first) ? parseJson(raw) : null
  if (value === null) return mentionsInWords(raw)
  const found: string[] = []
  const collect = (part: unknown): void => {
    if (typeof part === 'string') {
      if (!BARE_ID.test(part)) found.push(part)
    } else if (Array.isArray(part)) part.forEach(collect)
    else if (part && typeof part === 'object') {
      const fields = part as Record<string, unknown>
      if (typeof fields.text === 'string') {
        found.push(fields.text)
        collect(fields.content)
      } else for (const [key, field] of Object.entries(fields)) if (!unsaid.has(key)) collect(field)
    }
  }
  collect(value)
  return oneLine(mentionsInWords(found.join(' ')))
}

/** Some texts come with their lines joined. */
const LINE_SIGNS = /^[ \t]*#{1,6}[ \t]+|(?<!\S)(?:[-*+•][ \t]+)?\[[ xX]\][ \t]+/gm
const BOLD = /\*\*(?=\S)(.+?)\*\*/g

/** A narrow row shows only the start of an excerpt: what was found is to be in sight. */
const MOST_BEFORE = 40

/** The text around the first place where the query stands, else its beginning, without the signs of headings, boxes and bold words. */
export function makeSnippet(text: string, query: string, radius = 64): string {
  const line = oneLine(text.replace(LINE_SIGNS, '').replace(BOLD, '$1'))
  const wanted = fold(query.trim())
  const place = wanted ? (findFolded(line, wanted) ?? findFolded(line, wanted.split(/\s+/)[0] ?? wanted)) : null
  if (!place) return cutText(line, 2 * radius)
  const first = place[0] - Math.min(radius, MOST_BEFORE)
  const start = first > 0 ? Math.min(line.indexOf(' ', first) + 1 || place[0], place[0]) : 0
  const end = Math.min(line.length, place[1] + radius)
  return `${start ? '… ' : ''}${cutText(line, end, start)}${end < line.length ? ' …' : ''}`
}

/** Never through the middle of a sign that takes several places. */
export const cutText = (text: string, end: number, start = 0): string =>
  text
    .slice(start, end)
    .replace(/^(?:[\udc00-\udfff]|\p{M})+|[\ud800-\udbff]$/gu, '')
    .trim()

const LETTER = /[\p{L}\p{N}\p{M}]/u

/** Where the folded text has the folded query: at its start, at the start of a word, inside one, or nowhere. */
function placeOf(text: string, query: string): 'start' | 'word' | 'inside' | null {
  let at = text.indexOf(query)
  if (at < 0) return null
  if (at === 0) return 'start'
  for (; at >= 0; at = text.indexOf(query, at + 1)) if (!LETTER.test(text[at - 1] ?? '')) return 'word'
  return 'inside'
}
const IN_TITLE = { start: 600, word: 400, inside: 250 } as const
const IN_BODY = { start: 120, word: 120, inside: 80 } as const
/** Every word of the query is there, but not side by side. */
const SCATTERED_IN_TITLE = 200
const SCATTERED = 60

/** Takes folded texts. A hit in the title counts more than any in the text. */
export function scoreFolded(title: string, body: string, query: string): number {
  // Most texts have no part of the query: this test is all they cost.
  const words = query.split(' ').filter(Boolean)
  if (!words.length || !words.every((word) => title.includes(word) || body.includes(word))) return 0
  const inTitle = placeOf(title, query)
  if (inTitle) return (title === query ? 1000 : IN_TITLE[inTitle]) + (body.includes(query) ? 10 : 0)
  const inBody = placeOf(body, query)
  if (inBody) return IN_BODY[inBody]
  const has = (text: string) => words.every((word) => ['start', 'word'].includes(placeOf(text, word) ?? ''))
  return words.length < 2 ? 0 : has(title) ? SCATTERED_IN_TITLE : has(`${title} ${body}`) ? SCATTERED : 0
}
export const scoreMatch = (title: string, body: string, query: string): number => scoreFolded(fold(title), fold(body), fold(query.trim()))

/** Decides between titles of one sort: "Invoice 12" is asked for with its number, and not to see 120 to 129. Takes folded texts. */
export function wholeWords(title: string, query: string): number {
  for (let at = title.indexOf(query); at >= 0; at = title.indexOf(query, at + 1))
    if (!LETTER.test(title[at - 1] ?? '') && !LETTER.test(title[at + query.length] ?? '')) return 15
  return 0
}
/** Titles first, then texts; equal ones in the order given. */
export const bestOf = <T extends { title: string; score: number }>(found: readonly T[], query: string, most: number): T[] =>
  found
    .filter(({ score }) => score > 0)
    .map((one) => ({ one, fit: one.score + wholeWords(fold(one.title), query) }))
    .sort((a, b) => b.fit - a.fit)
    .slice(0, most)
    .map(({ one }) => one)

/** A hit by meaning alone counts by its rank, and only where meanings are known. */
export const semanticHitScore = (keyword: number, rank: number, semanticActive: boolean): number =>
  keyword > 0 ? keyword : semanticActive ? Math.max(60, 220 - 8 * rank) : 0
