// A picture is fetched as soon as it is drawn, and its address can carry anything out. So in whatever a model has written, pictures
// from elsewhere become links, which wait for a press.
import { isObject, parseJson } from '../records/common.ts'

const OWN = /^(?:zv-file:\/\/[\w-]+$|data:image\/)/
/** The beginning of a Markdown picture, unless it is one of our own. */
const FOREIGN_MARK = /!\[(?![^[\]]*\]\((?:zv-file:\/\/[\w-]+|data:image\/[^\s)]*)[\s)])(\s*\])?/g
/** What a resized picture of our own is written as. */
const OWN_TAG = /^<img(?:\s+(?:src="(?:zv-file:\/\/[\w-]+|data:image\/[^"<>]*)"|(?:alt|title|width)="[^"<>]*"))+\s*\/?>/i

function inText(text: string): string {
  const value = /^\s*[{[]/.test(text) ? parseJson(text) : null
  if (typeof value === 'object' && value !== null) {
    const safe = JSON.stringify(linksForPictures(value))
    return safe === JSON.stringify(value) ? text : safe
  }
  return text
    .replace(/<img/gi, (tag, at: number) => (OWN_TAG.test(text.slice(at)) ? tag : '< img'))
    .replace(FOREIGN_MARK, (_, isBlank) => (isBlank ? '[picture]' : '['))
}

/** A link in the tree of a formatted text. */
function linkTo({ src, alt }: Record<string, unknown>): object {
  const href = String(src ?? '')
  const text = (typeof alt === 'string' && alt.trim()) || href || 'picture'
  return { type: 'paragraph', content: [{ type: 'text', text, marks: [{ type: 'link', attrs: { href } }] }] }
}

/** The same text, list or object without pictures from elsewhere, whatever form they have. */
export function linksForPictures<Value>(value: Value): Value
export function linksForPictures(value: unknown): unknown {
  if (typeof value === 'string') return inText(value)
  if (Array.isArray(value)) return value.map((one: unknown) => linksForPictures(one))
  if (!isObject(value)) return value
  const { type, attrs } = value
  if (type === 'image' && isObject(attrs) && !OWN.test(String(attrs.src))) return linkTo(attrs)
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, linksForPictures(one)]))
}
