// Reads HTML from left to right, once: pages are cut where our patience ends, and some are made to be slow to read.
import { decodeHTML, decodeHTMLAttribute } from 'entities'

export interface Tag {
  /** Lower case; closing ones begin with "/". */
  name: string
  /** Between the name and ">". */
  attributes: string
  start: number
  end: number
}

/** What begins with "<" and is no tag, as in "a < b", is text. An unfinished tag ends the page. */
export function* tagsOf(html: string): Generator<Tag> {
  const name = /[a-z/!?][^\s>]*/iy
  for (let start = html.indexOf('<'); start >= 0; ) {
    if (html.startsWith('<!--', start)) {
      const end = html.indexOf('-->', start + 4)
      yield { name: '!--', attributes: '', start, end: end < 0 ? html.length : end + 3 }
      if (end < 0) return
      start = html.indexOf('<', end + 3)
      continue
    }
    name.lastIndex = start + 1
    const found = /[a-z/!?]/i.test(html[start + 1] ?? '') ? name.exec(html)?.[0] : undefined
    if (!found) {
      start = html.indexOf('<', start + 1)
      continue
    }
    const end = html.indexOf('>', start + 1)
    if (end < 0) return yield { name: found.toLowerCase(), attributes: '', start, end: html.length }
    const word = found.replace(/(?!^)\/$/, '').toLowerCase()
    const tag = { name: word, attributes: html.slice(start + 1 + found.length, end), start, end: end + 1 }
    yield tag
    const after = SILENT.has(word) ? endOf(html, word, tag.end) : tag.end
    start = html.indexOf('<', after)
  }
}

/** Their content is no text. One that is never closed takes the rest of the page. */
const SILENT: ReadonlySet<string> = new Set(['script', 'style', 'noscript', 'template', 'svg'])
function endOf(html: string, name: string, from: number): number {
  const closing = new RegExp(`</${name}`, 'gi')
  closing.lastIndex = from
  return closing.exec(html)?.index ?? html.length
}

/** In the value of an attribute, where "&copy=1" is no sign but a part of an address. */
export const decodeReferences = (value: string): string => decodeHTMLAttribute(value)

const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()

/** `gap` stands where a tag was. */
export function textOf(html: string, gap = ' '): string {
  const parts: string[] = []
  let from = 0
  for (const { name, start, end } of tagsOf(html)) {
    parts.push(html.slice(from, start), gap)
    from = SILENT.has(name) ? endOf(html, name, end) : end
  }
  parts.push(html.slice(from))
  return oneLine(decodeHTML(parts.join('')))
}

/** Around what a page says; a long menu would leave no room for it. */
const AROUND: ReadonlySet<string> = new Set(['nav', 'aside', 'footer'])
const LEAST_ARTICLE = 200

/** One that is never closed may hold the rest of the page, and stays. */
function withoutMenus(html: string): string {
  const parts: string[] = []
  let from = 0
  let open = { name: '', start: 0, depth: 0 }
  for (const { name, start, end } of tagsOf(html)) {
    if (open.depth === 0) {
      if (AROUND.has(name)) open = { name, start, depth: 1 }
    } else if (name === open.name) open.depth++
    else if (name === `/${open.name}` && --open.depth === 0) {
      parts.push(html.slice(from, open.start), ' ')
      from = end
    }
  }
  parts.push(html.slice(from))
  return parts.join('')
}

export function htmlToText(html: string): string {
  const article = textOf(withoutMenus(html))
  const text = article.length < LEAST_ARTICLE ? textOf(html) : article
  for (const { name, end } of tagsOf(html)) {
    if (name !== 'title') continue
    const title = textOf(html.slice(end, endOf(html, 'title', end)))
    return title ? `Page title: ${title}\n\n${text}` : text
  }
  return text
}
