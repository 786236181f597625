// Labels of draw.io files are HTML: read into plain text by a scanner, since a
// pattern over foreign text can take minutes.
import { decodeXmlEntities } from '../xml.ts'

const BLOCK = /^(?:div|p|li|h[1-6]|tr)$/
const BREAK = 1
const OPENS_BLOCK = 2
const CLOSES_BLOCK = 3

/**
 * Looks at no more than the first 40 characters of a tag, which bounds the work on very long ones.
 * Tags that neither break a line nor form a block give 0 and vanish without a trace in the text.
 */
function kindOfTag(tag: string): number {
  const name = /^(\/?)\s*([a-z][a-z0-9]*)/i.exec(tag.slice(0, 40))
  const word = name?.[2]?.toLowerCase() ?? ''
  if (word === 'br') return BREAK
  if (!BLOCK.test(word)) return 0
  return name?.[1] ? CLOSES_BLOCK : OPENS_BLOCK
}

/**
 * "<div>a</div><div>b</div>" first gives "a", two breaks, "b" and a break; runs of breaks then
 * shrink to one and the outer ones go, leaving two lines. A "<" with no ">" after it is kept as
 * text. Entities are decoded last, so an escaped "&lt;b&gt;" is not mistaken for a tag.
 */
export function htmlLabelToText(html: string): string {
  let out = ''
  let at = 0
  while (at < html.length) {
    const tag = html.indexOf('<', at)
    const end = tag < 0 ? -1 : html.indexOf('>', tag)
    if (end < 0) {
      out += html.slice(at)
      break
    }
    out += html.slice(at, tag)
    const kind = kindOfTag(html.slice(tag + 1, end))
    if (kind && !(kind === OPENS_BLOCK && tag === 0)) out += '\n'
    at = end + 1
    // White space after a closed block is only layout of the HTML source and would otherwise show
    // up in the label.
    if (kind === CLOSES_BLOCK) while (at < html.length && (html[at] ?? '').trim() === '') at++
  }
  return decodeXmlEntities(out)
    .replaceAll('\u00a0', ' ')
    .replace(/\n{2,}/g, '\n')
    .replace(/^\n/, '')
    .replace(/\n$/, '')
}

export function cellLabelText(value: string | undefined, keys: ReadonlyMap<string, string>): string {
  if (!value) return ''
  // Needs a letter or "/" and a letter right after "<", and a ">" further on, so "3 < 5" stays
  // plain text unless the style says html=1.
  const opening = value.search(/<\/?[a-z]/i)
  const looksLikeHtml = opening >= 0 && value.lastIndexOf('>') > opening
  return keys.get('html') === '1' || looksLikeHtml ? htmlLabelToText(value) : value
}

/** A label as the HTML that draw.io shows. */
export const drawioLabelHtml = (label: string): string =>
  label
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replace(/\r\n?|\n/g, '<br>')
