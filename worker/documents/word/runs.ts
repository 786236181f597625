// The words of a paragraph with their looks.
import {
  CommentRangeEnd,
  CommentRangeStart,
  CommentReference,
  DeletedTextRun,
  ExternalHyperlink,
  FootnoteReferenceRun,
  ImageRun,
  InsertedTextRun,
  InternalHyperlink,
  type IRunOptions,
  type ParagraphChild,
  Tab,
  TextRun,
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
> & { change?: Change }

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
  if (change) own.change = change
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

function textRun(context: WordContext, text: string, { change, ...look }: Look): ParagraphChild {
  const children = text.split('\t').flatMap((part, at) => [...(at ? [new Tab()] : []), ...(part ? [part] : [])])
  // The library would write an element that no program knows.
  const own = { ...look, children, highlightComplexScript: false }
  if (!change) return new TextRun(own)
  const options = { ...own, ...changeAs(change, context) }
  return change.kind === 'ins' ? new InsertedTextRun(options) : new DeletedTextRun(options)
}

function pictureRun({ attribs }: Element, { pictures, width: most, height: highest }: WordContext): ParagraphChild[] {
  const picture = pictures.get(attribs.src ?? '')
  const alt = xmlText(attribs.alt ?? '')
  if (!picture) return alt ? [new TextRun({ text: `[${alt}]`, italics: true })] : []
  const wanted = Number.parseFloat(attribs.width ?? '') || picture.width
  const width = Math.max(1, Math.round(Math.min(wanted, most, (highest * picture.width) / picture.height)))
  const height = Math.max(1, Math.round((width * picture.height) / picture.width))
  const { type, data } = picture
  return [
    new ImageRun({ type, data, transformation: { width, height }, altText: { name: alt || 'Picture', description: alt, title: alt } }),
  ]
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
    if (name === 'br') return [new TextRun({ break: 1 })]
    if (name === 'img') return pictureRun(node, context)
    if ('data-footnote' in attribs) {
      context.footnotes.push(xmlText(attribs['data-footnote'] ?? ''))
      return [new FootnoteReferenceRun(context.footnotes.length)]
    }
    const children = runsOf(childrenOf(node), context, lookOf(node, look))
    if (name === 'a' && attribs.href?.startsWith('#') && children.length) {
      return [new InternalHyperlink({ anchor: anchorOf(attribs.href.slice(1)), children })]
    }
    return name === 'a' && attribs.href && children.length ? [new ExternalHyperlink({ link: xmlText(attribs.href), children })] : children
  })
}
