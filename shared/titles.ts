// Titles for things that have none: taken from their text, structured body, file name or address;
// and the test whether an existing title is only a placeholder.

export const UNTITLED_WORDS = ['untitled', 'new', 'no title', 'unnamed'] as const
export const MAX_TITLE = 60
const MAX_BODY_DEPTH = 12

// "New York" is a title, "New table" is none: after "new" the second word has to be a thing of this application.
const THINGS = new Set(
  `agent app application artwork board browser canvas card chart chat checklist contact conversation deck design desk diagram
  doc document drawing entry event field file flow folder form frame gallery group idea image item knowledge layer link list map
  markdown meeting message mindmap note object page plan presentation project record report room row section shape sheet sketch
  slide slides snippet spreadsheet sticky tab table task template text timer title view widget window work workspace`.split(/\s+/),
)
const WITH_REST = /^(untitled|new|no title|unnamed)\s+(?:([a-z]+)(?:\s+\d+)?|\d+)$/

export function isUntitled(title: string | null | undefined): boolean {
  const text = (title ?? '').trim().toLowerCase()
  if (!text || (UNTITLED_WORDS as readonly string[]).includes(text)) return true
  const match = WITH_REST.exec(text)
  if (!match) return false
  return match[1] !== 'new' || match[2] === undefined || THINGS.has(match[2])
}

const endTrimmed = (text: string) => text.replace(/[\s:.,;]+$/, '')

/** Between words they mark nothing, nor does a line within a name: "2 * 3", "price_list". */
const MARKS = /(?<![\p{L}\p{N}_])_+|_+(?![\p{L}\p{N}_])|(?<![*`~]|\S\s)[*`~]+|[*`~]+(?![*`~]|\s\S)/gu
/** Signs that Markdown keeps from marking anything. */
const ESCAPED = /\\([\\`*_[\]~=#<>+.-])/g
/** A path as somebody typed it: "\\nas\photos", "C:\data". Markdown has each of its backslashes twice. */
const PATH = /(?:\b[a-z]:|(?:^|\s)\\\\[^\\\s]+)\\(?!\\)/i
/** One clean line without Markdown marks, at most 60 long. The steps run once each, in this order. */
export function cleanDerivedTitle(raw: string): string {
  const line = endTrimmed(
    raw
      .replace(/^ {0,3}#{1,6}\s+/, '')
      .replace(/^ {0,3}>\s*/, '')
      .replace(/^ {0,3}(?:[-*+•]\s+(?:\[[ xX]\]\s+)?|\[[ xX]\]\s+)/, '')
      .replace(/^ {0,3}\d+[.)]\s+/, '')
      .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
      .replace(ESCAPED, PATH.test(raw) ? '$&' : '$1')
      .replaceAll('&lt;', '<')
      .replaceAll('&amp;', '&')
      .replace(MARKS, '')
      .replace(/[\r\n\t]+/g, ' ')
      .replace(/\s{2,}/g, ' ')
      .trim(),
  )
  if (line.length <= MAX_TITLE) return line
  const cut = line.slice(0, MAX_TITLE)
  const space = cut.lastIndexOf(' ')
  return endTrimmed(space > 30 ? cut.slice(0, space) : cut)
}

export function isUsable(candidate: string): boolean {
  if (candidate.length < 3 || !/[a-z]/i.test(candidate)) return false
  if (/^https?:\/\/\S+$/i.test(candidate)) return false
  return /\s/.test(candidate) || candidate.length >= 6
}

/** A row of a table by its cells, and no markup of pictures. */
function readableLine(line: string): string {
  if (!/^\s*\|.*\|\s*$/.test(line)) return line.replace(/<\/?[a-z][^<>]*>/gi, ' ')
  const cells = line.split('|').map((cell) => cell.trim())
  return cells.filter(Boolean).join(', ')
}

/** A stop behind a short form ends nothing: "Message no. 4", "Lunch with Dr. Okafor". */
const FIRST_SENTENCE = /^(.{10,}?)(?:[!?]+(?=\s|$)|(?<!\b(?:Dr|Mrs?|Ms|Prof|St))\.(?=\s+[^\s\p{Ll}\d]|\s*$))/u

export function titleFromText(text: string | null | undefined): string | null {
  if (!text) return null
  const lines = text.split(/\r\n|\r|\n/).map(readableLine)
  for (const line of lines.slice(0, 8)) {
    if (!/^ {0,3}#{1,6}\s+\S/.test(line)) continue
    const heading = cleanDerivedTitle(line)
    if (isUsable(heading)) return heading
  }
  for (const line of lines) {
    const clean = cleanDerivedTitle(line)
    if (!isUsable(clean)) continue
    const sentence = FIRST_SENTENCE.exec(clean)?.[1]
    const first = sentence ? cleanDerivedTitle(sentence) : ''
    return isUsable(first) ? first : clean
  }
  return null
}

const capitalised = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

export function titleFromUrl(url: string | null | undefined): string | null {
  if (!url || !URL.canParse(url)) return null
  const { protocol, pathname, hostname } = new URL(url)
  if (protocol !== 'http:' && protocol !== 'https:') return null
  const last = pathname.split('/').filter(Boolean).at(-1) ?? ''
  const words = last
    .replace(/\.[a-z0-9]{1,5}$/i, '')
    .replace(/[-_]?[0-9a-f]{8,}$/i, '')
    .replace(/[-_]+/g, ' ')
    .trim()
  const title = cleanDerivedTitle(words)
  return isUsable(title) ? capitalised(title) : hostname.replace(/^www\./, '') || null
}

const LOOKS_LIKE_ID = /^[0-9a-f-]{16,}$/i
const LOOKS_LIKE_COLOUR = /^#[0-9a-f]{3,8}$/i
const FIRST_KEYS = ['title', 'text', 'content', 'value', 'label']
/** Names, and the marks of rich text: addresses and settings, nothing that anybody reads. */
const PASSED_KEYS = new Set([...FIRST_KEYS, 'id', 'type', 'kind', 'marks'])

/** The readable texts inside a structured body, the most telling fields first. */
export function textFromBody(body: unknown, limit = 2000): string {
  const texts: string[] = []
  let left = limit
  const walk = (value: unknown, depth: number): void => {
    if (left <= 0 || depth > MAX_BODY_DEPTH) return
    if (typeof value === 'string') {
      const text = value.trim()
      if (!text || text.length > 500 || LOOKS_LIKE_ID.test(text) || LOOKS_LIKE_COLOUR.test(text)) return
      texts.push(text)
      left -= text.length
    } else if (Array.isArray(value)) {
      for (const entry of value) walk(entry, depth + 1)
    } else if (typeof value === 'object' && value !== null) {
      const fields = new Map(Object.entries(value))
      for (const key of FIRST_KEYS) if (fields.has(key)) walk(fields.get(key), depth + 1)
      for (const [key, field] of fields) if (!PASSED_KEYS.has(key)) walk(field, depth + 1)
    }
  }
  walk(typeof body === 'string' ? parsed(body.trim()) : body, 0)
  return texts.join('\n')
}

function parsed(text: string): unknown {
  if (!/^[[{]/.test(text)) return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

export interface TitleSources {
  text?: string | null
  body?: unknown
  filename?: string | null
  url?: string | null
}

export function deriveTitle({ text, body, filename, url }: TitleSources): string | null {
  const written = titleFromText(text) ?? (body == null ? null : titleFromText(textFromBody(body)))
  if (written) return written
  const named = cleanDerivedTitle((filename ?? '').replace(/\.[a-z0-9]{1,5}$/i, '').replace(/[-_]+/g, ' '))
  return named.length >= 3 ? capitalised(named) : titleFromUrl(url)
}
