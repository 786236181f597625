// Reads XML that other programs wrote, also when it is damaged: whatever can be
// read is, and each problem becomes a sentence. Nothing in a file can make the
// reader slow, deep or large: entities of its own are never expanded, nesting
// and unpacked size end at a limit.
import { Inflate } from 'fflate'
import { warn } from './warnings.ts'

export interface XmlElement {
  name: string
  attrs: Map<string, string>
  children: XmlElement[]
  /** All text directly inside the element. */
  text: string
  /** How much of the parent's text stands before the element. */
  at: number
}

const MOST_DEPTH = 1_000
const MOST_UNPACKED = 64 * 1024 * 1024

const element = (name: string, at = 0): XmlElement => ({ name, attrs: new Map(), children: [], text: '', at })

export function parseLooseXml(text: string, warnings: string[] = []): XmlElement {
  const root = element('#root')
  const stack = [root]
  /** How many elements of each name are open, so that a stray closing tag costs no search. */
  const open = new Map<string, number>()
  let current = root
  let tooDeep = false
  const close = () => {
    open.set(current.name, (open.get(current.name) ?? 1) - 1)
    stack.pop()
    current = stack.at(-1) ?? root
  }
  const after = (end: string, from: number) => {
    const at = text.indexOf(end, from)
    return at < 0 ? text.length : at + end.length
  }

  let at = 0
  while (at < text.length) {
    const tag = text.indexOf('<', at)
    if (tag !== at) current.text += decodeXmlEntities(text.slice(at, tag < 0 ? undefined : tag))
    if (tag < 0) break
    if (text.startsWith('<!--', tag)) at = after('-->', tag + 4)
    else if (text.startsWith('<![CDATA[', tag)) {
      at = after(']]>', tag + 9)
      current.text += text.slice(tag + 9, text.startsWith(']]>', at - 3) && at >= tag + 12 ? at - 3 : at)
    } else if (text.startsWith('<?', tag)) at = after('?>', tag + 2)
    else if (text.startsWith('<!', tag)) at = skipDeclaration(text, tag)
    else if (text.startsWith('</', tag)) {
      at = after('>', tag)
      const name = text.slice(tag + 2, text[at - 1] === '>' ? at - 1 : at).trim()
      if (open.get(name)) {
        while (current.name !== name) close()
        close()
      } else warn(warnings, `XML: unexpected closing tag </${name.slice(0, 100)}>`)
    } else {
      const name = readName(text, tag + 1)
      if (!name) {
        current.text += '<'
        at = tag + 1
        continue
      }
      const child = element(name, current.text.length)
      const end = readAttributes(text, tag + 1 + name.length, child.attrs)
      at = end.at
      current.children.push(child)
      if (end.closed) continue
      if (stack.length > MOST_DEPTH) {
        tooDeep = true
        continue
      }
      stack.push(child)
      current = child
      open.set(name, (open.get(name) ?? 0) + 1)
    }
  }
  if (tooDeep) warn(warnings, `XML: elements nested more than ${MOST_DEPTH} deep were flattened`)
  if (stack.length > 1) warn(warnings, `XML: ${stack.length - 1} element(s) were not closed`)
  return root
}

/** Past a document type declaration and whatever it declares in square brackets. */
function skipDeclaration(text: string, from: number): number {
  let depth = 0
  for (let i = from; i < text.length; i++) {
    const char = text[i]
    if (char === '[') depth++
    else if (char === ']') depth--
    else if (char === '>' && depth <= 0) return i + 1
  }
  return text.length
}

const isSpace = (char: string | undefined) => char !== undefined && char <= ' '

function readUntil(text: string, from: number, ends: (char: string, i: number) => boolean): string {
  let i = from
  while (i < text.length && !isSpace(text[i]) && !ends(text[i] ?? '', i)) i++
  return text.slice(from, i)
}

const readName = (text: string, from: number) => readUntil(text, from, (char) => char === '/' || char === '>')

function readAttributes(text: string, from: number, attrs: Map<string, string>): { at: number; closed: boolean } {
  let at = from
  const skipSpace = () => {
    while (isSpace(text[at])) at++
  }
  for (;;) {
    skipSpace()
    if (at >= text.length) return { at, closed: false }
    if (text[at] === '>') return { at: at + 1, closed: false }
    if (text.startsWith('/>', at)) return { at: at + 2, closed: true }
    const name = readUntil(text, at, (char) => char === '=' || char === '/' || char === '>')
    if (!name) {
      at++
      continue
    }
    at += name.length
    skipSpace()
    if (text[at] !== '=') {
      attrs.set(name, '')
      continue
    }
    at++
    skipSpace()
    const quote = text[at]
    let value: string
    if (quote === '"' || quote === "'") {
      const end = text.indexOf(quote, at + 1)
      value = text.slice(at + 1, end < 0 ? undefined : end)
      at = end < 0 ? text.length : end + 1
    } else {
      value = readUntil(text, at, (char, i) => char === '>' || (char === '/' && text[i + 1] === '>'))
      at += value.length
    }
    attrs.set(name, decodeXmlEntities(value))
  }
}

/** The elements below one, in document order: each before its own children. */
export function* descendants(element: XmlElement): Generator<XmlElement> {
  const stack = element.children.toReversed()
  for (let next = stack.pop(); next; next = stack.pop()) {
    yield next
    for (let i = next.children.length - 1; i >= 0; i--) stack.push(next.children[i] as XmlElement)
  }
}

export function findElement(element: XmlElement, name: string): XmlElement | undefined {
  for (const each of descendants(element)) if (each.name === name) return each
  return undefined
}

/** All text inside an element, that of its descendants included, as it is read. */
export function fullText(element: XmlElement): string {
  let out = ''
  const stack = [{ element, child: 0, from: 0 }]
  for (let top = stack.at(-1); top; top = stack.at(-1)) {
    const next = top.element.children[top.child]
    out += top.element.text.slice(top.from, next?.at)
    if (next) {
      top.child++
      top.from = next.at
      stack.push({ element: next, child: 0, from: 0 })
    } else stack.pop()
  }
  return out
}

export const childrenNamed = (element: XmlElement | undefined, name: string): XmlElement[] =>
  element?.children.filter((child) => child.name === name) ?? []

const ENTITIES = new Map([
  ['lt', '<'],
  ['gt', '>'],
  ['amp', '&'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', '\u00a0'],
])

export function decodeXmlEntities(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(/&(?:#x([\da-f]{1,8})|#(\d{1,10})|([a-z]{1,8}));/gi, (whole, hex, decimal, name) => {
    if (name) return ENTITIES.get(name.toLowerCase()) ?? whole
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
}

/** Reads both alphabets of base64 and skips everything else. */
export function decodeBase64Bytes(text: string): Uint8Array {
  const clean = text
    .replace(/[^A-Za-z0-9+/_-]/g, '')
    .replace(/-/g, '+')
    .replace(/_/g, '/')
  // A single character over holds no whole byte.
  const usable = clean.length % 4 === 1 ? clean.slice(0, -1) : clean
  const binary = atob(usable)
  const bytes = new Uint8Array(binary.length)
  for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i)
  return bytes
}

/** Unpacks raw DEFLATE data in small pieces, so that a bomb is noticed before it has unfolded. */
export function inflateBounded(packed: Uint8Array, most = MOST_UNPACKED): Uint8Array {
  const pieces: Uint8Array[] = []
  let total = 0
  let complete = false
  const inflate = new Inflate((piece, final) => {
    pieces.push(piece)
    total += piece.length
    complete = final
  })
  for (let at = 0; at < packed.length && !complete; at += 4096) {
    inflate.push(packed.subarray(at, at + 4096), at + 4096 >= packed.length)
    if (total > most) throw new Error(`it unpacks to more than ${Math.round(most / 1024 / 1024)} MB`)
  }
  const bytes = new Uint8Array(total)
  let at = 0
  for (const piece of pieces) {
    bytes.set(piece, at)
    at += piece.length
  }
  return bytes
}

/** The XML of a page that is stored plain, percent-encoded or compressed. */
export function decodeDiagramPayload(payload: string, warnings: string[], pageName: string): string | undefined {
  const text = payload.trim()
  if (!text) return undefined
  if (text.startsWith('<')) return text
  try {
    if (/^%3c/i.test(text)) return decodeURIComponent(text)
    const bytes = inflateBounded(decodeBase64Bytes(text))
    const plain = new TextDecoder('latin1').decode(bytes)
    if (plain.trimStart().startsWith('<')) return new TextDecoder().decode(bytes)
    return percentDecoded(plain)
  } catch (fault) {
    warn(warnings, `${pageName}: could not decompress the diagram (${fault instanceof Error ? fault.message : String(fault)})`)
    return undefined
  }
}

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
