// The contents of a document as the field that Word makes of them: there it can be brought up to date.
import { InternalHyperlink, LeaderType, Paragraph, type ParagraphChild, Tab, TabStopType, TextRun, type XmlComponent } from 'docx'
import { PAPER_TEXT } from '../../../shared/writing/paperLook.ts'
import { xmlText } from '../ooxml.ts'
import { anchorOf, part } from './runs.ts'
import { childrenOf, type Element, elementsOf, isElement, type Node, stylesOf, textOf } from './tree.ts'

export const CONTENTS_LEVELS = 6
export const contentsStyle = (level: number): string => `TOC${level}`
export const CONTENTS_HEADING = 'TOCHeading'

// The library takes any part of the file's own markup, though its types do not say so.
const run = (inside: XmlComponent) => part('w:r', {}, [inside]) as unknown as ParagraphChild
const sign = (kind: 'begin' | 'separate' | 'end') => run(part('w:fldChar', { 'w:fldCharType': kind }))
const begin = (code: string) => [sign('begin'), run(part('w:instrText', { 'xml:space': 'preserve' }, [` ${code} `])), sign('separate')]

const linkIn = (node: Node): Element | undefined =>
  isElement(node) ? (node.name === 'a' ? node : childrenOf(node).map(linkIn).find(Boolean)) : undefined

/** Each entry with its heading, if that is still there, and its page, if that is known. `width`: of the text, in twips. */
export function contentsOf(contents: Element, width: number): Paragraph[] {
  const [title, ...entries] = elementsOf(contents)
  const levels = entries.map((entry) => {
    const inset = Number.parseFloat(stylesOf(entry).get('margin-left') ?? '') || 0
    return Math.min(CONTENTS_LEVELS, Math.round(inset / 16) + 1)
  })
  const tabStops = [{ type: TabStopType.RIGHT, position: Math.round(width), leader: LeaderType.DOT }]
  const lines = entries.map((entry, at) => {
    const [words = entry, , page] = elementsOf(entry)
    const text = new TextRun(xmlText(textOf(words)))
    const anchor = anchorOf(linkIn(words)?.attribs.href?.slice(1) ?? '')
    const number = page ? textOf(page) : ''
    const numbered = anchor ? [...begin(`PAGEREF ${anchor} \\h`), new TextRun(number), sign('end')] : []
    const line = [text, new TextRun({ children: [new Tab()] }), ...numbered]
    return new Paragraph({
      style: contentsStyle(levels[at] ?? 1),
      tabStops,
      ...(at === entries.length - 1 && { spacing: { after: PAPER_TEXT.gap * 15 } }),
      children: [
        ...(at === 0 ? begin(`TOC \\o "1-${Math.max(...levels)}" \\h \\z \\u`) : []),
        ...(anchor ? [new InternalHyperlink({ anchor, children: line })] : line),
        ...(at === entries.length - 1 ? [sign('end')] : []),
      ],
    })
  })
  const heading = new Paragraph({ style: CONTENTS_HEADING, children: [new TextRun(xmlText(title ? textOf(title) : ''))] })
  // By this name Word offers to bring them up to date.
  const gallery = part('w:docPartGallery', { 'w:val': 'Table of Contents' })
  const about = part('w:sdtPr', {}, [part('w:docPartObj', {}, [gallery, part('w:docPartUnique')])])
  return [part('w:sdt', {}, [about, part('w:sdtContent', {}, [heading, ...lines])]) as unknown as Paragraph]
}
