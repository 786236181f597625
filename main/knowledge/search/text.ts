// How a typed query is compared with titles and texts: without regard to case and accents, in any script.
import { parseJson } from '../../../shared/records/common.ts'

const MARKS = /[\u0300-\u036f]/g
// biome-ignore lint/suspicious/noControlCharactersInRegex: plain English text is by far the most common and needs no more
const PLAIN = /^[\x00-\x7f]*$/

export const fold = (text: string): string =>
  PLAIN.test(text) ? text.toLowerCase() : text.normalize('NFD').replace(MARKS, '').toLowerCase().normalize('NFC')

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
    'type id kind color colour accent fill stroke bgFill icon src href fileId widgetId tableId snippetId commentId columnId ts align textAlign ' +
    'lineHeight fontFamily fontSize language version scope filter mode layout view status checked createdAt updatedAt mimeType'
  ).split(' '),
)

/** The words in stored content of any form: rich text, a widget's JSON, a table's cells or plain text. */
export function contentToText(raw: string | null | undefined): string {
  if (!raw) return ''
  const first = raw.trimStart()[0] ?? ''
  if (!'{["'.includes(first)) return raw
  const value = parseJson(raw)
  if (value === null) return raw
  const found: string[] = []
  const collect = (part: unknown): void => {
    if (typeof part === 'string') found.push(part)
    else if (Array.isArray(part)) part.forEach(collect)
    else if (part && typeof part === 'object') {
      const fields = part as Record<string, unknown>
      if (typeof fields.text === 'string') {
        found.push(fields.text)
        collect(fields.content)
      } else for (const [key, field] of Object.entries(fields)) if (!UNSAID.has(key)) collect(field)
    }
  }
  collect(value)
  return oneLine(found.join(' '))
}

/** The text around the first place where the query stands, else its beginning. */
export function makeSnippet(text: string, query: string, radius = 64): string {
  const line = oneLine(text)
  const wanted = fold(query.trim())
  const place = wanted ? (findFolded(line, wanted) ?? findFolded(line, wanted.split(/\s+/)[0] ?? wanted)) : null
  if (!place) return cutText(line, 0, 2 * radius)
  const start = Math.max(0, place[0] - radius)
  const end = Math.min(line.length, place[1] + radius)
  return `${start ? '… ' : ''}${cutText(line, start, end)}${end < line.length ? ' …' : ''}`
}

/** Never through the middle of a sign that takes two places. */
const cutText = (text: string, start: number, end: number): string => text.slice(start, end).replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, '').trim()

/** Whether the text has the query, at the beginning of a word or inside one. */
function placeInText(text: string, query: string): 'word' | 'inside' | null {
  if (!text.includes(query)) return null
  return text.startsWith(query) || /\s/.test(text[0] ?? '') || text.includes(` ${query}`) ? 'word' : 'inside'
}
