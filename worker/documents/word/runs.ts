// The words of a paragraph with their looks.
import {
  CommentRangeEnd,
  CommentRangeStart,
  CommentReference,
  ExternalHyperlink,
  FootnoteReferenceRun,
  ImageRun,
  ImportedXmlComponent,
  InternalHyperlink,
  type IRunOptions,
  type ParagraphChild,
  Tab,
  TextRun,
  type XmlComponent,
} from 'docx'
import { splitAtCommentMarks } from '../../../shared/writing/commentMarks.ts'
import { hexColor, xmlText } from '../ooxml.ts'
import type { OfficePicture } from '../pictures.ts'
import { childrenOf, type Element, highlightName, isElement, type Node, stylesOf } from './tree.ts'

export interface WordContext {
  pictures: ReadonlyMap<string, OfficePicture>
  /** Pixels between the margins. */
  width: number
  /** Pixels of the highest picture. */
  height: number
  footnotes: string[]
  changes: number
  /** Paragraphs and rows whose end somebody suggests to add, and pictures that are new as a whole. */
  newEnds: ReadonlyMap<Element, Change>
  /** How many comments there are, and which of them have been placed: by their number, with "/" for their end. */
  comments: { count: number; placed: Set<string>; idsOf: (number: number) => readonly number[] }
}
export interface Change {
  kind: 'ins' | 'del'
  author: string
  date: string
}
type Look = Pick<
  IRunOptions,
  'bold' | 'italics' | 'underline' | 'strike' | 'subScript' | 'superScript' | 'color' | 'highlight' | 'font' | 'size' | 'style'
> & { ins?: Change; del?: Change }

type Writable<T> = { -readonly [K in keyof T]: T[K] }

const TAGS: Readonly<Record<string, Look>> = {
  strong: { bold: true },
  b: { bold: true },
  em: { italics: true },
  i: { italics: true },
  u: { underline: {} },
  s: { strike: true },
  strike: { strike: true },
  sub: { subScript: true },
  sup: { superScript: true },
  code: { style: 'CodeChar' },
  a: { style: 'Hyperlink' },
}

export function changeOf({ attribs }: Element): Change | null {
  const kind = attribs.class === 'tc-insert' ? 'ins' : attribs.class === 'tc-delete' ? 'del' : null
  if (!kind) return null
  const time = Number(attribs['data-ts'])
  return { kind, author: xmlText(attribs['data-author'] || 'Unknown'), date: new Date(Number.isFinite(time) ? time : 0).toISOString() }
}

function lookOf(element: Element, look: Look): Look {
  const own: Writable<Look> = { ...look, ...TAGS[element.name] }
  const change = changeOf(element)
  if (change) own[change.kind] = change
  else if (element.name === 'ins') own.underline = {}
  else if (element.name === 'del') own.strike = true
  const styles = stylesOf(element)
  const color = hexColor(styles.get('color'))
  if (color && element.name !== 'mark') own.color = color
  const family = styles.get('font-family')?.split(',')[0]?.replace(/["']/g, '').trim()
  if (family) own.font = xmlText(family)
  const size = /^([\d.]+)(px|pt)$/.exec(styles.get('font-size') ?? '')
  // Half points.
  if (size) own.size = Math.max(2, Math.round(Number(size[1]) * (size[2] === 'px' ? 1.5 : 2)))
  const ground = element.attribs['data-color'] ?? styles.get('background-color')
  if (element.name === 'mark' || (ground && !change)) own.highlight = highlightName(ground)
  return own
}

/** Each has a number of its own. */
export function changeAs({ author, date }: Change, context: Pick<WordContext, 'changes'>) {
  context.changes++
  return { id: context.changes, author, date }
}

/** An element of the file's own markup. */
export function part(
  name: string,
  attributes: Record<string, string> = {},
  inside: readonly (XmlComponent | string)[] = [],
): ImportedXmlComponent {
  const made = new ImportedXmlComponent(name, attributes)
  for (const one of inside) made.push(one)
  return made
}

/** Within the marks of who suggests it. What was added and struck again is an addition around a deletion: refused, nothing of it stays. */
function suggested(run: ParagraphChild, { ins, del }: Look, context: WordContext): ParagraphChild {
  let made = run
  for (const change of [del, ins]) {
    if (!change) continue
    const { id, author, date } = changeAs(change, context)
    // The library takes any part, though its types do not say so.
    made = part(`w:${change.kind}`, { 'w:id': String(id), 'w:author': author, 'w:date': date }, [
      made as XmlComponent,
    ]) as unknown as TextRun
  }
  return made
}

function textRun(context: WordContext, text: string, look: Look): ParagraphChild {
  const { ins: _ins, del, ...own } = look
  const words = (said: string) => (del ? part('w:delText', { 'xml:space': 'preserve' }, [said]) : said)
  const children = text.split('\t').flatMap((said, at) => [...(at ? [new Tab()] : []), ...(said ? [words(said)] : [])])
  // The library would write an element that no program knows.
  return suggested(new TextRun({ ...own, children, highlightComplexScript: false }), look, context)
}

function pictureRun(element: Element, context: WordContext, around: Look): ParagraphChild[] {
  const { attribs } = element
  const added = context.newEnds.get(element)
  const look = added ? { ...around, ins: added } : around
  const { pictures, width: most, height: highest } = context
  const picture = pictures.get(attribs.src ?? '')
  const alt = xmlText(attribs.alt ?? '')
  if (!picture) return alt ? [textRun(context, `[${alt}]`, { ...look, italics: true })] : []
  const wanted = Number.parseFloat(attribs.width ?? '') || picture.width
  const width = Math.max(1, Math.round(Math.min(wanted, most, (highest * picture.width) / picture.height)))
  const height = Math.max(1, Math.round((width * picture.height) / picture.width))
  const { type, data } = picture
  const altText = { name: alt || 'Picture', description: alt, title: alt }
  return [suggested(new ImageRun({ type, data, transformation: { width, height }, altText }), look, context)]
}

/** Names of places in a Word file hold letters and digits only. */
export const anchorOf = (id: string): string => id.replace(/\W/g, '_')

/** Each once: words that the file repeats, as in its contents, are not commented again. */
function commentRuns({ comments: { count, placed, idsOf } }: WordContext, end: string, number: number): ParagraphChild[] {
  const name = end + number
  if (number >= count || placed.has(name) || (end && !placed.has(String(number)))) return []
  placed.add(name)
  // Answers stand at the same words.
  return idsOf(number).flatMap((id) =>
    end ? [new CommentRangeEnd(id), new TextRun({ children: [new CommentReference(id)] })] : [new CommentRangeStart(id)],
  )
}

function textRuns(context: WordContext, text: string, look: Look): ParagraphChild[] {
  const parts = splitAtCommentMarks(text)
  return parts.flatMap((part, at) => {
    if (at % 3 === 0) return part ? [textRun(context, part, look)] : []
    return at % 3 === 2 ? commentRuns(context, parts[at - 1] ?? '', Number(part)) : []
  })
}

export function runsOf(nodes: readonly Node[], context: WordContext, look: Look = {}): ParagraphChild[] {
  return nodes.flatMap((node): ParagraphChild[] => {
    if ('data' in node && node.type === 'text') {
      const text = xmlText(node.data.replace(/[\r\n]+/g, ' '))
      return textRuns(context, text, look)
    }
    if (!isElement(node)) return []
    const { name, attribs } = node
    if (name === 'br') return [suggested(new TextRun({ break: 1 }), look, context)]
    if (name === 'img') return pictureRun(node, context, look)
    if ('data-footnote' in attribs) {
      context.footnotes.push(xmlText(attribs['data-footnote'] ?? ''))
      return [suggested(new FootnoteReferenceRun(context.footnotes.length), look, context)]
    }
    const children = runsOf(childrenOf(node), context, lookOf(node, look))
    if (name === 'a' && attribs.href?.startsWith('#') && children.length) {
      return [new InternalHyperlink({ anchor: anchorOf(attribs.href.slice(1)), children })]
    }
    return name === 'a' && attribs.href && children.length ? [new ExternalHyperlink({ link: xmlText(attribs.href), children })] : children
  })
}
