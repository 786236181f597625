// The words of a Markdown paragraph: emphasis, code, links. Nothing in them can become markup of the page.

export type Inline =
  | { type: 'text'; text: string }
  | { type: 'code'; text: string }
  | { type: 'strong' | 'emphasis' | 'strike' | keyof typeof TAGS; children: Inline[] }
  | { type: 'link'; href: string; children: Inline[] }
  | { type: 'image'; src: string; alt: string }
  | { type: 'break' }

/** What Markdown has no signs for; the editor of notes writes it so. */
export const TAGS = { underline: 'u', subscript: 'sub', superscript: 'sup', highlight: 'mark' } as const
const TAGGED = Object.entries(TAGS) as [keyof typeof TAGS, string][]

const MARKERS = [
  { marker: '**', type: 'strong' },
  { marker: '__', type: 'strong' },
  { marker: '~~', type: 'strike' },
  { marker: '==', type: 'highlight' },
  { marker: '*', type: 'emphasis' },
  { marker: '_', type: 'emphasis' },
] as const
const PUNCTUATION = /[!-/:-@[-`{-~]/
const WORD = /[\p{L}\p{N}]/u
const DEEPEST = 12

/** Between letters they are names_like_this and conditions like a==b. */
const STANDS_ALONE = '_='

const CHARACTERS: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'", nbsp: '\u00a0' }
/** Written as "&lt;" or "&#42;": the letter, and where it ends. */
function writtenCharacter(text: string, at: number): [string, number] | null {
  const [whole = '', name, number] = /^&(?:([a-z]{2,4})|#(\d{1,6}));/.exec(text.slice(at, at + 12)) ?? []
  const character = name ? CHARACTERS[name] : Number(number) > 31 ? String.fromCodePoint(Number(number)) : undefined
  return character === undefined ? null : [character, at + whole.length]
}

const isBlank = (character: string | undefined) => character === undefined || /\s/.test(character)

/** The end of a code span that begins there, or -1. */
function codeEnd(text: string, at: number): number {
  let run = 0
  while (text[at + run] === '`') run++
  const fence = '`'.repeat(run)
  for (let end = text.indexOf(fence, at + run); end >= 0; end = text.indexOf(fence, end)) {
    let length = 0
    while (text[end + length] === '`') length++
    if (length === run) return end + run
    end += length
  }
  return -1
}

/** Passes over escaped characters and code, in which nothing else has a meaning. */
function skip(text: string, at: number): number {
  if (text[at] === '\\') return at + 2
  const end = text[at] === '`' ? codeEnd(text, at) : -1
  return end > 0 ? end : at + 1
}

function closingBracket(text: string, from: number, open: string, close: string): number {
  let depth = 0
  for (let at = from; at < text.length; at = skip(text, at)) {
    if (text[at] === open) depth++
    if (text[at] === close && --depth === 0) return at
  }
  return -1
}

function closerOf(text: string, marker: string, from: number): number {
  const single = marker.length === 1
  const first = marker[0]
  for (let at = from; at < text.length; at = skip(text, at)) {
    if (text[at] !== first || !(single || text[at + 1] === first)) continue
    // "**" never closes what "*" has opened.
    if (single && text[at + 1] === marker) {
      at++
      continue
    }
    const isWordInside = STANDS_ALONE.includes(marker[0] ?? '') && WORD.test(text[at + marker.length] ?? '')
    if (at > from && !isBlank(text[at - 1]) && !isWordInside) return at
  }
  return -1
}

const ADDRESS = /(?:https?:\/\/|www\.)[^\s<>"]+/y
/** Without the punctuation of the sentence around it. */
function bareAddress(text: string, at: number): string {
  ADDRESS.lastIndex = at
  let found = ADDRESS.exec(text)?.[0] ?? ''
  for (;;) {
    const last = found.at(-1) ?? ''
    const isLoneBracket = last === ')' && found.split(')').length > found.split('(').length
    if (!last || !(/[.,;:!?'*_~]/.test(last) || isLoneBracket)) return found.length > 8 ? found : ''
    found = found.slice(0, -1)
  }
}

/** Whatever can be more than a letter. Most of a text is none, and is passed over at one go. */
const SPECIAL = /[\\\n`<[*_]|~(?=~)|=(?==)|&(?=#?\w+;)|!(?=\[)|h(?=ttps?:\/\/)|w(?=ww\.)/g
/** The first of them from there on, or the end of the text. */
function nextSpecial(text: string, from: number): number {
  SPECIAL.lastIndex = from
  return SPECIAL.test(text) ? SPECIAL.lastIndex - 1 : text.length
}

const destinationOf = (inside: string) => /^\s*(?:<([^<>]*)>|(\S+))(?:\s+["'(].*)?\s*$/s.exec(inside)

export function parseInline(text: string, depth = 0): Inline[] {
  const first = nextSpecial(text, 0)
  if (first === text.length) return text ? [{ type: 'text', text }] : []
  return parseSigns(text, depth, first)
}

function parseSigns(text: string, depth: number, first: number): Inline[] {
  const nodes: Inline[] = []
  let plain = ''
  // What has no end from here has none from further on: without this, many lone marks take long.
  const endless = new Set<string>()
  const flush = () => {
    if (plain) nodes.push({ type: 'text', text: plain })
    plain = ''
  }
  const add = (node: Inline, end: number) => {
    flush()
    nodes.push(node)
    return end
  }
  const inner = (from: number, to: number) => parseInline(text.slice(from, to), depth + 1)

  /** What begins there, and where it ends; null when it is a plain character. */
  const special = (at: number): number | null => {
    const character = text[at] ?? ''
    const next = text[at + 1]
    if (character === '\\') {
      if (next === '\n') return add({ type: 'break' }, at + 2)
      if (next === undefined || !PUNCTUATION.test(next)) return null
      plain += next
      return at + 2
    }
    if (character === '`') {
      const end = endless.has('`') ? -1 : codeEnd(text, at)
      if (end < 0) {
        endless.add('`')
        return null
      }
      let run = 1
      while (text[at + run] === '`') run++
      const code = text.slice(at + run, end - run).replaceAll('\n', ' ')
      return add({ type: 'code', text: code.startsWith(' ') && /^ .*[^ ].* $/.test(code) ? code.slice(1, -1) : code }, end)
    }
    if (character === '&') {
      const [letter, end] = writtenCharacter(text, at) ?? []
      plain += letter ?? ''
      return end ?? null
    }
    if (character === '<') {
      const [type, name] = TAGGED.find(([, one]) => text.startsWith(`<${one}>`, at)) ?? []
      const close = type && depth < DEEPEST && !endless.has(name ?? '') ? text.indexOf(`</${name}>`, at) : -1
      if (type && name && close < 0) endless.add(name)
      else if (type && name) return add({ type, children: inner(at + name.length + 2, close) }, close + name.length + 3)
      const [tag, address] = /^<(?:br\s*\/?|((?:https?:\/\/|mailto:)[^\s<>]+))>/i.exec(text.slice(at, at + 2000)) ?? []
      if (!tag) return null
      if (!address) return add({ type: 'break' }, at + tag.length)
      return add({ type: 'link', href: address, children: [{ type: 'text', text: address }] }, at + tag.length)
    }
    const isImage = character === '!' && next === '['
    if (character === '[' || isImage) {
      if (depth >= DEEPEST || endless.has('[')) return null
      const open = isImage ? at + 1 : at
      const close = closingBracket(text, open, '[', ']')
      if (close < 0) {
        endless.add('[')
        return null
      }
      const end = text[close + 1] === '(' && !endless.has('(') ? closingBracket(text, close + 1, '(', ')') : -1
      if (end < 0 && text[close + 1] === '(') endless.add('(')
      const [, quoted, bare] = end > 0 ? (destinationOf(text.slice(close + 2, end)) ?? []) : []
      const href = quoted ?? bare
      if (!href) return null
      if (isImage) return add({ type: 'image', src: href, alt: text.slice(open + 1, close) }, end + 1)
      return add({ type: 'link', href, children: inner(open + 1, close) }, end + 1)
    }
    if ((character === 'h' || character === 'w') && !WORD.test(text[at - 1] ?? '')) {
      const address = bareAddress(text, at)
      if (!address) return null
      const href = address.startsWith('www.') ? `https://${address}` : address
      return add({ type: 'link', href, children: [{ type: 'text', text: address }] }, at + address.length)
    }
    for (const { marker, type } of MARKERS) {
      if (!text.startsWith(marker, at)) continue
      const from = at + marker.length
      const isInWord = STANDS_ALONE.includes(marker[0] ?? '') && WORD.test(text[at - 1] ?? '')
      if (depth >= DEEPEST || isInWord || isBlank(text[from]) || endless.has(marker)) continue
      const end = closerOf(text, marker, from)
      if (end < 0) {
        endless.add(marker)
        continue
      }
      // "***both***" ends with the longer run outside.
      const last = marker.length === 2 && text[end + 2] === marker[0] && text[from] === marker[0] ? end + 1 : end
      return add({ type, children: inner(from, last) }, last + marker.length)
    }
    return null
  }

  /** The end of a line after the words before it: looking at all of `plain` each time would make long paragraphs slow. */
  const endLine = (before: string, at: number): number => {
    let isHard = before.endsWith('  ')
    const words = before.trimEnd()
    if (words) plain += words
    else {
      plain += before
      isHard = plain.endsWith('  ')
      plain = plain.trimEnd()
    }
    if (isHard) return add({ type: 'break' }, at + 1)
    plain += '\n'
    return at + 1
  }

  for (let at = 0, next = first; at < text.length; next = nextSpecial(text, at)) {
    const before = text.slice(at, next)
    if (text[next] === '\n') {
      at = endLine(before, next)
      continue
    }
    plain += before
    if (next === text.length) break
    const end = special(next)
    if (end === null) plain += text[next]
    at = end ?? next + 1
  }
  flush()
  return nodes
}
