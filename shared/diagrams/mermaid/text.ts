// Mermaid text before it is understood: lines without comments, statements, labels.

export const ID_CHARS = '\\w\\u00c0-\\uffff'

/** The lines that say something, trimmed: without front matter, comments and blank ones. */
export function mermaidLines(text: string): string[] {
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  const first = lines.findIndex((line) => line.trim())
  if (lines[first]?.trim() === '---') {
    const end = lines.findIndex((line, i) => i > first && line.trim() === '---')
    if (end > 0) lines.splice(0, end + 1)
  }
  return lines.map((line) => withoutComment(line).trim()).filter(Boolean)
}

function withoutComment(line: string): string {
  let quoted = false
  for (let i = 0; i < line.length; i++) {
    if (line[i] === '"') quoted = !quoted
    else if (!quoted && line[i] === '%' && line[i + 1] === '%') return line.slice(0, i)
  }
  return line
}

/** Splits at each ";" that ends a statement, not at those in quotes, brackets and codes such as "#35;". */
export function splitMermaidStatements(line: string): string[] {
  const statements: string[] = []
  let quoted = false
  let depth = 0
  let from = 0
  /** Where the last "#" stands, as long as only word characters follow it. */
  let code = -1
  for (let i = 0; i < line.length; i++) {
    const char = line[i] as string
    if (char === '"') quoted = !quoted
    if (char === ';' && !quoted && depth === 0 && code < from) {
      statements.push(line.slice(from, i))
      from = i + 1
    }
    if (!quoted && '([{'.includes(char)) depth++
    if (!quoted && ')]}'.includes(char)) depth = Math.max(0, depth - 1)
    if (char === '#') code = i
    else if (!/\w/.test(char)) code = -1
  }
  statements.push(line.slice(from))
  return statements.map((statement) => statement.trim()).filter(Boolean)
}

/** At most so many pieces; the last one is then the whole rest. */
export function splitOutsideQuotes(text: string, separator: string, most = Number.POSITIVE_INFINITY): string[] {
  const pieces: string[] = []
  let quoted = false
  let from = 0
  for (let i = 0; i < text.length && pieces.length < most - 1; i++) {
    if (text[i] === '"') quoted = !quoted
    if (quoted || text[i] !== separator) continue
    pieces.push(text.slice(from, i))
    from = i + 1
  }
  return [...pieces, text.slice(from)]
}

/** Patterns with several optional spaces in a row take minutes over long runs of them. */
export const singleSpaced = (line: string): string => line.replace(/\s+/g, ' ')

const NAMED: ReadonlyMap<string, string> = new Map(
  Object.entries({
    quot: '"',
    amp: '&',
    lt: '<',
    gt: '>',
    apos: "'",
    nbsp: ' ',
    num: '#',
    lcub: '{',
    rcub: '}',
    semi: ';',
    colon: ':',
    vert: '|',
    lpar: '(',
    rpar: ')',
    lsqb: '[',
    rsqb: ']',
  }),
)

function decode(whole: string, name: string): string {
  const code = /^\d+$/.test(name) ? Number(name) : /^x[\da-f]+$/i.test(name) ? Number.parseInt(name.slice(1), 16) : undefined
  if (code !== undefined) return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  return NAMED.get(name.toLowerCase()) ?? whole
}

const unwrap = (text: string, quote: string) =>
  text.length > 1 && text.startsWith(quote) && text.endsWith(quote) ? text.slice(1, -1) : text

export function cleanMermaidLabel(text: string): string {
  const bare = unwrap(unwrap(text.trim(), '"'), '`')
  // Codes come last: what they stand for is meant as it is.
  return withoutStars(withoutTags(bare.replace(/\\n/g, '\n'))).replace(/[#&](\w{1,32});/g, decode)
}

/** Line breaks become breaks, other tags go. A scanner: patterns over pasted text can take minutes. */
function withoutTags(text: string): string {
  let out = ''
  let at = 0
  for (let tag = text.indexOf('<'); tag >= 0; tag = text.indexOf('<', at)) {
    if (!/^<\/?[a-z]/i.test(text.slice(tag, tag + 3))) {
      out += text.slice(at, tag + 1)
      at = tag + 1
      continue
    }
    const end = text.indexOf('>', tag)
    if (end < 0) break
    out += text.slice(at, tag)
    if (/^<br\s*\/?\s*>$/i.test(text.slice(tag, Math.min(end + 1, tag + 40)))) out += '\n'
    at = end + 1
  }
  return out + text.slice(at)
}

/** "**text**" becomes "text"; a lone pair of stars stays. */
function withoutStars(text: string): string {
  const pieces = text.split('**')
  if (pieces.length % 2 === 1) return pieces.join('')
  const last = pieces.pop()
  return `${pieces.join('')}**${last}`
}
