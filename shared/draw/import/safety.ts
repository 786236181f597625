// What an SVG file has to be before a parser sees it: text of a bearable size, without anything that could grow or reach outside.
import { counted } from '../../counted.ts'

const MB = 1024 * 1024
export const SVG_TEXT_LIMIT = 40 * MB
const MOST_ENTITIES = 1000
const LONGEST_ENTITY = 65_536

/** Its message is a clause that follows the name of the file. */
export class SvgSanitizeError extends Error {}

export function decodeSvgBytes(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  const start = String.fromCharCode(...bytes.subarray(0, 200)).replace(/^\u00EF\u00BB\u00BF/, '')
  const label = /^\s*<\?xml[^>]*?\sencoding\s*=\s*(["'])([\w.-]+)\1/i.exec(start)?.[2]?.toLowerCase()
  if (label && label !== 'utf-8' && label !== 'utf8') {
    try {
      return new TextDecoder(label).decode(bytes)
    } catch {
      // A name that nobody knows.
    }
  }
  return new TextDecoder().decode(bytes)
}

const NAME = String.raw`[A-Za-z_:][\w:.-]*`
const REFERENCES = new RegExp(`&(${NAME});`, 'g')
const ENTITY = new RegExp(`<!ENTITY\\s+(${NAME})\\s+((?:"[^"]*"|'[^']*'|[^"'<>])*)>`, 'g')
const PREDEFINED = /^(?:amp|lt|gt|quot|apos|#\d+|#x[\da-f]+)$/i

export function scanDoctype(text: string, start: number): { end: number; subset: string | undefined } {
  let quote = ''
  let from = -1
  let subset: string | undefined
  for (let at = start; at < text.length; at++) {
    const letter = text[at] as string
    if (quote) {
      if (letter === quote) quote = ''
    } else if (from >= 0 && subset === undefined && text.startsWith('<!--', at)) {
      // An apostrophe in a comment opens nothing.
      const end = text.indexOf('-->', at + 4)
      if (end < 0) break
      at = end + 2
    } else if (letter === '"' || letter === "'") quote = letter
    else if (letter === '[' && from < 0) from = at + 1
    else if (letter === ']' && from >= 0 && /^\]\s*>/.test(text.slice(at, at + 1000))) subset = text.slice(from, at)
    else if (letter === '>' && (from < 0 || subset !== undefined)) return { end: at + 1, subset }
  }
  throw new SvgSanitizeError('the file has an unterminated DOCTYPE')
}

export function readInternalEntities(given: string, notes: string[]): ReadonlyMap<string, string> {
  const subset = given.replace(/<!--[\s\S]*?(?:-->|$)/g, '')
  if (/<!ENTITY\s+%/.test(subset)) throw new SvgSanitizeError('the file declares a parameter entity, which is not allowed')
  const entities = new Map<string, string>()
  for (const [, name = '', value = ''] of subset.matchAll(ENTITY)) {
    if (/^(?:SYSTEM|PUBLIC)\b/.test(value))
      throw new SvgSanitizeError(`the file declares an external entity ("${name}"), which is never loaded`)
    const text = /^(["'])([\s\S]*)\1\s*$/.exec(value)?.[2]
    if (text === undefined) throw new SvgSanitizeError(`the entity "${name}" is malformed`)
    if (text.length > LONGEST_ENTITY) throw new SvgSanitizeError(`the entity "${name}" is too large`)
    if (text.includes('<')) throw new SvgSanitizeError(`the entity "${name}" contains markup, which is not allowed`)
    for (const [, inner = ''] of text.matchAll(/&([^\s;]*);/g))
      if (!PREDEFINED.test(inner)) throw new SvgSanitizeError(`the entity "${name}" refers to another entity, which is not allowed`)
    if (!entities.has(name)) entities.set(name, text)
    if (entities.size > MOST_ENTITIES) throw new SvgSanitizeError('the file declares too many entities')
  }
  if (entities.size) notes.push(`${counted(entities.size, 'XML entity', 'XML entities')} ${entities.size === 1 ? 'was' : 'were'} expanded`)
  return entities
}

function expanded(text: string, entities: ReadonlyMap<string, string>, limit: number): string {
  let added = 0
  return text.replace(REFERENCES, (whole, name: string) => {
    const value = entities.get(name)
    if (value === undefined) return whole
    added += value.length
    if (added > limit) throw new SvgSanitizeError('entity expansion makes the file too large')
    // A replacement must not end the attribute it stands in.
    return value.replaceAll('"', '&quot;').replaceAll("'", '&apos;')
  })
}

const DOCTYPE = /<!DOCTYPE/i

/** Only the declaration at the very start stays. */
function withoutInstructions(text: string): { kept: string; ignored: number } {
  const parts: string[] = []
  const first = text.search(/\S/)
  let ignored = 0
  let from = 0
  for (let at = text.indexOf('<?'); at >= 0; at = text.indexOf('<?', from)) {
    const end = text.indexOf('?>', at)
    if (end < 0) break
    const isDeclaration = at === first && /^<\?xml\s/i.test(text.slice(at, at + 6))
    parts.push(text.slice(from, isDeclaration ? end + 2 : at))
    if (!isDeclaration) ignored++
    from = end + 2
  }
  return { kept: [...parts, text.slice(from)].join(''), ignored }
}

export function sanitizeSvgText(given: string, limit = SVG_TEXT_LIMIT): { text: string; notes: string[] } {
  const tooLarge = () => new SvgSanitizeError(`the file is larger than ${Math.round(limit / MB)} MB`)
  if (given.length > limit) throw tooLarge()
  const notes: string[] = []
  let text = given.replace(/^\uFEFF/, '')
  const start = text.search(DOCTYPE)
  if (start >= 0) {
    const { end, subset } = scanDoctype(text, start + '<!DOCTYPE'.length)
    const entities = subset === undefined ? undefined : readInternalEntities(subset, notes)
    text = text.slice(0, start) + text.slice(end)
    if (DOCTYPE.test(text)) throw new SvgSanitizeError('the file has more than one DOCTYPE')
    if (entities?.size) text = expanded(text, entities, limit)
  }
  if (/<!ENTITY/i.test(text)) throw new SvgSanitizeError('the file declares entities outside a DOCTYPE')
  const { ignored, kept } = withoutInstructions(text)
  text = kept
  if (ignored) notes.push(`${counted(ignored, 'processing instruction')} ${ignored === 1 ? 'was' : 'were'} ignored`)
  if (text.length > limit) throw tooLarge()
  return { text, notes }
}
