// SVG that the browser itself is to draw. A file of a few lines can hold up the window for ever: what is used ten times may use ten others,
// and so on. Its text is enough to count what would be drawn.
import { base64ToBytes } from '../doc/base64.ts'
import { decodeSvgBytes, sanitizeSvgText } from './safety.ts'

const MOST_DRAWN = 100_000
/** Of elements within each other and of references, one leading to the next. */
const LONGEST_CHAIN = 2000
/** Whatever they hold, they are colours. */
const COLOURS = /^(?:linear|radial)Gradient$/

const TAG = /<!--[\s\S]*?-->|<!\[CDATA\[([\s\S]*?)\]\]>|<(\/?)([A-Za-z_][\w:.-]*)((?:[^"'<>]|"[^"<]*"|'[^'<]*')*)>/g
const LINK = /\s(?:xlink:)?href\s*=\s*(?:"\s*([^"]*)"|'\s*([^']*)')/g
const plain = (text: string): string =>
  text.includes('&#')
    ? text.replace(/&#(?:x([\da-f]{1,6})|(\d{1,7}));/gi, (_, hex, digits) => {
        const code = hex ? Number.parseInt(hex, 16) : Number(digits)
        return code <= 0x10ffff ? String.fromCodePoint(code) : ''
      })
    : text
const urlsIn = (text: string): string[] => [...text.matchAll(/url\(\s*["']?\s*#([^"')\s]+)/gi)].map(([, id = '']) => id)

interface Part {
  name: string
  attributes: string
  id: string | undefined
  children: Part[]
  drawn?: number
}
const attribute = (attributes: string, name: string): string | undefined => {
  const found = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(attributes)
  return found?.[1] ?? found?.[2]
}

/** What rules refer to, by the last name in their selectors: more elements may have it than the rule is for, but never fewer. */
function urlsOfRules(css: string): Map<string, string[]> {
  const found = new Map<string, string[]>()
  for (const rule of css.split('}')) {
    const start = rule.lastIndexOf('{')
    const ids = urlsIn(rule.slice(start + 1))
    if (!ids.length) continue
    for (const selector of rule.slice(0, Math.max(0, start)).split(',')) {
      const last =
        selector
          .trim()
          .split(/[\s>+~]+/)
          .at(-1) ?? ''
      const name = /^[.#]?[\w-]+/.exec(last)?.[0] ?? '*'
      found.set(name, [...(found.get(name) ?? []), ...ids])
    }
  }
  return found
}

/** The same for a picture that is an address; any other kind than SVG is bearable. */
export function isHeavyPicture(address: string): boolean {
  if (!/^data:image\/svg/i.test(address)) return false
  const comma = address.indexOf(',')
  // As lenient as the browser is: a "%" by itself stands for itself.
  const payload = address.slice(comma + 1).replace(/(?:%[\da-f]{2})+/gi, (letters) => {
    try {
      return decodeURIComponent(letters)
    } catch {
      return letters.replace(/%(..)/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    }
  })
  if (!/;\s*base64\s*$/i.test(address.slice(0, comma))) return drawsTooMuch(payload)
  const bytes = base64ToBytes(payload)
  return !bytes || drawsTooMuch(decodeSvgBytes(bytes))
}

/** Also true of what cannot be read here, though a browser might. */
export function drawsTooMuch(svg: string): boolean {
  let text: string
  try {
    text = sanitizeSvgText(svg).text
  } catch {
    return true
  }
  if (!/<(?:[\w.-]+:)?svg[\s/>]/.test(text)) return true
  const root: Part = { name: '', attributes: '', id: undefined, children: [] }
  const open = [root]
  const ids = new Map<string, Part>()
  let css = ''
  let from = 0
  for (const found of text.matchAll(TAG)) {
    const [whole, cdata, close, name = '', given = ''] = found
    if (open.at(-1)?.name === 'style') css += cdata ?? text.slice(from, found.index)
    from = found.index + whole.length
    if (!name) continue
    if (close) {
      if (open.length > 1) open.pop()
      continue
    }
    const attributes = plain(given)
    const part: Part = { name: name.replace(/^.*:/, ''), attributes, id: attribute(attributes, 'id'), children: [] }
    open.at(-1)?.children.push(part)
    if (part.id !== undefined && !ids.has(part.id)) ids.set(part.id, part)
    if (!given.endsWith('/')) open.push(part)
  }
  // In other letters, an address could not be told from the text.
  if (/url\([^)]*\\/i.test(text)) return true
  const rules = urlsOfRules(css)

  const count = (part: Part, depth: number): number => {
    if (part.drawn !== undefined) return part.drawn
    if (depth > LONGEST_CHAIN) return Infinity
    // What leads back to itself is not drawn again.
    part.drawn = 0
    const { attributes, id, name } = part
    let drawn = 1
    const follow = (target: string) => {
      const other = ids.get(target)
      if (other && !COLOURS.test(other.name)) drawn += count(other, depth + 1)
    }
    for (const child of part.children) drawn += count(child, depth + 1)
    if (attributes.includes('url(')) for (const target of urlsIn(attributes)) follow(target)
    if (name !== 'a' && attributes.includes('href'))
      for (const [, one, other] of attributes.matchAll(LINK)) {
        const link = one ?? other ?? ''
        if (link.startsWith('#')) follow(link.slice(1).trim())
        else if (isHeavyPicture(link)) drawn = Infinity
      }
    if (rules.size) {
      const classes = attribute(attributes, 'class')?.trim().split(/\s+/) ?? []
      for (const key of ['*', name, `#${id}`, ...classes.map((one) => `.${one}`)]) for (const target of rules.get(key) ?? []) follow(target)
    }
    part.drawn = drawn
    return drawn
  }
  return count(root, 0) > MOST_DRAWN
}
