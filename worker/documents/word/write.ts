// A written document as a Word file.
import {
  AlignmentType,
  BorderStyle,
  Document,
  Footer,
  Header,
  type IStylesOptions,
  LineRuleType,
  Packer,
  PageNumber,
  PageOrientation,
  Paragraph,
  type ParagraphChild,
  ShadingType,
  Tab,
  TabStopType,
  TextRun,
} from 'docx'
import type { MarkedComment } from '../../../shared/writing/commentMarks.ts'
import type { HeadingStyle, HeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { type DocPageSetup, pageGeometry } from '../../../shared/writing/pageSetup.ts'
import { PAPER_FONT, PAPER_HEADINGS, PAPER_TEXT, tallestPicture } from '../../../shared/writing/paperLook.ts'
import { hexColor, xmlText } from '../ooxml.ts'
import { type OfficePicture, readPicture, type StoredPictures } from '../pictures.ts'
import { newEndsOf } from './added.ts'
import { type BlockContext, BULLETS, blocksOf, CONTINUED, continuedStyle, indentOf } from './blocks.ts'
import { CONTENTS_HEADING, CONTENTS_LEVELS, contentsStyle } from './contents.ts'
import { withOwnFont } from './ownFont.ts'
import { childrenOf, isElement, type Node, parseMarkup } from './tree.ts'

export interface WordDocument {
  /** Cleaned markup; footnotes stand where they belong. */
  html: string
  title: string
  page: DocPageSetup
  headingStyles?: HeadingStyles
  /** Where the stored pictures lie, by their id. */
  files: StoredPictures
  /** Their marks stand in the markup. */
  comments?: readonly MarkedComment[]
}

const TWIPS = 1440
/** Upright. */
export const paperTwips = { a4: { width: 11_906, height: 16_838 }, letter: { width: 12_240, height: 15_840 } } as const

/** Pixels in twentieths of a point, and in half points. */
const twips = (pixels: number) => Math.round(pixels * 15)
const halfPoints = (pixels: number) => Math.round(pixels * 1.5)

function headingStyle(level: 1 | 2 | 3 | 4 | 5 | 6, { fontSize, color, bold = true, italic = false }: HeadingStyle = {}) {
  const { size, line, above, below } = PAPER_HEADINGS[level]
  return {
    // Some programs have a font of their own for headings.
    run: { font: PAPER_FONT, size: halfPoints(fontSize ?? size), bold, italics: italic, color: hexColor(color) ?? '1c1917' },
    // The paragraph before brings its own room below.
    paragraph: {
      spacing: {
        before: twips(above - PAPER_TEXT.gap),
        after: twips(below),
        line: twips(fontSize ? fontSize * 1.3 : line),
        lineRule: LineRuleType.AT_LEAST,
      },
      keepNext: true,
    },
  }
}
const stylesFor = (headings: HeadingStyles): IStylesOptions => ({
  default: {
    document: {
      // Half a point is the smallest step. A tenth of one more between the letters makes the lines as long as on the page.
      run: { font: PAPER_FONT, size: Math.floor(PAPER_TEXT.size * 1.5), characterSpacing: 2, color: '1c1917' },
      paragraph: { spacing: { after: twips(PAPER_TEXT.gap), line: twips(PAPER_TEXT.line), lineRule: LineRuleType.AT_LEAST } },
    },
    heading1: headingStyle(1, headings[1]),
    heading2: headingStyle(2, headings[2]),
    heading3: headingStyle(3, headings[3]),
    heading4: headingStyle(4, headings[4]),
    heading5: headingStyle(5, headings[5]),
    heading6: headingStyle(6, headings[6]),
    hyperlink: { run: { color: '0563c1', underline: {} } },
  },
  paragraphStyles: [
    {
      id: 'Quote',
      name: 'Quote',
      basedOn: 'Normal',
      quickFormat: true,
      run: { color: '555555' },
      paragraph: { indent: { left: 240 }, border: { left: { style: BorderStyle.SINGLE, size: 18, space: 8, color: 'cccccc' } } },
    },
    {
      id: 'Code',
      name: 'Code',
      basedOn: 'Normal',
      quickFormat: true,
      run: { font: 'Consolas', size: 19 },
      paragraph: { spacing: { line: 240, lineRule: LineRuleType.AUTO }, shading: { type: ShadingType.CLEAR, fill: 'f5f5f4' } },
    },
    {
      id: 'HorizontalLine',
      name: 'Horizontal Line',
      basedOn: 'Normal',
      paragraph: { border: { bottom: { style: BorderStyle.SINGLE, size: 6, space: 1, color: 'bbbbbb' } } },
    },
    {
      id: CONTENTS_HEADING,
      name: 'TOC Heading',
      basedOn: 'Normal',
      run: { font: PAPER_FONT, size: halfPoints(PAPER_TEXT.size), bold: true },
      paragraph: { spacing: { after: 0 } },
    },
    ...Array.from({ length: CONTENTS_LEVELS }, (_, level) => ({
      id: contentsStyle(level + 1),
      name: `toc ${level + 1}`,
      basedOn: 'Normal',
      paragraph: { spacing: { after: 0 }, indent: { left: twips(16 * level) } },
    })),
    { id: 'TableText', name: 'Table Text', basedOn: 'Normal', paragraph: { spacing: { after: 0 } } },
    { id: 'TableHeading', name: 'Table Heading', basedOn: 'TableText', run: { bold: true } },
    {
      id: 'TableTextSmall',
      name: 'Table Text Small',
      basedOn: 'TableText',
      run: { size: halfPoints(11) },
      paragraph: { spacing: { after: 0, line: twips(16), lineRule: LineRuleType.AT_LEAST } },
    },
    { id: 'TableHeadingSmall', name: 'Table Heading Small', basedOn: 'TableTextSmall', run: { bold: true } },
    ...Array.from({ length: CONTINUED }, (_, level) => ({
      id: continuedStyle(level),
      name: `List Continue${level ? ` ${level + 1}` : ''}`,
      basedOn: 'Normal',
      paragraph: { indent: { left: indentOf(level).left } },
    })),
    {
      id: 'Embed',
      name: 'Embedded Work',
      basedOn: 'Normal',
      run: { color: '555555' },
      paragraph: {
        shading: { type: ShadingType.CLEAR, fill: 'f5f5f4' },
        border: { left: { style: BorderStyle.SINGLE, size: 18, space: 8, color: 'cccccc' } },
      },
    },
  ],
  characterStyles: [{ id: 'CodeChar', name: 'Code Char', basedOn: 'DefaultParagraphFont', run: { font: 'Consolas', size: 20 } }],
})

/** The text in the middle, the number at the right. */
function runningLine(text: string, withNumber: boolean, width: number): Paragraph {
  const look = { size: 18, color: '666666' }
  const children: ParagraphChild[] = [
    new TextRun({ ...look, children: [new Tab(), xmlText(text)] }),
    ...(withNumber ? [new TextRun({ ...look, children: [new Tab(), PageNumber.CURRENT] })] : []),
  ]
  const tabStops = [
    { type: TabStopType.CENTER, position: Math.round(width / 2) },
    { type: TabStopType.RIGHT, position: width },
  ]
  return new Paragraph({ children, tabStops, alignment: AlignmentType.LEFT })
}

/** By their address; those that cannot be read are missing. */
async function readPictures(nodes: readonly Node[], files: StoredPictures): Promise<Map<string, OfficePicture>> {
  const found = new Map<string, OfficePicture>()
  const visit = async (node: Node): Promise<void> => {
    if (!isElement(node)) return
    const address = node.name === 'img' ? node.attribs.src : undefined
    if (address && !found.has(address)) {
      const picture = await readPicture(address, files).catch(() => null)
      if (picture) found.set(address, picture)
    }
    for (const child of childrenOf(node)) await visit(child)
  }
  for (const node of nodes) await visit(node)
  return found
}

export async function writeWord({ html, title, page, files, headingStyles = {}, comments = [] }: WordDocument): Promise<Uint8Array> {
  const { size, orientation, margin, header, footer } = page
  const paper = paperTwips[size]
  const isWide = orientation === 'landscape'
  const inTwips = (inches: number) => Math.round(inches * TWIPS)
  const width = Math.max(TWIPS, (isWide ? paper.height : paper.width) - inTwips(margin.left) - inTwips(margin.right))

  const nodes = parseMarkup(html)
  const placed = new Set<string>()
  // Some readers number comments and footnotes together, and would show the words of another note: the comments follow.
  const first = html.split('data-footnote').length
  const said = comments
    .flatMap((comment, thread) =>
      [comment, ...(comment.replies ?? [])].map((one, answer) => ({ ...one, thread, answer, resolved: comment.resolved === true })),
    )
    .map((one, at) => ({ ...one, id: first + at }))
  const context: BlockContext = {
    pictures: await readPictures(nodes, files),
    width: width / 15,
    height: tallestPicture(pageGeometry(page, margin).textHeight),
    footnotes: [],
    changes: 0,
    newEnds: newEndsOf(nodes),
    numberings: [],
    places: 0,
    comments: { count: comments.length, placed, idsOf: (number) => said.filter(({ thread }) => thread === number).map(({ id }) => id) },
  }
  const children = blocksOf(nodes, context)
  const headText = header?.text?.trim() ?? ''
  const footText = footer?.text?.trim() ?? ''
  const headNumber = header?.showPageNumber === true
  const footNumber = footer?.showPageNumber === true
  const document = new Document({
    title: xmlText(title),
    styles: stylesFor(headingStyles),
    numbering: { config: [BULLETS, ...context.numberings] },
    comments: {
      children: said.flatMap(({ id, thread, answer, resolved, author, createdAt, lines }) => {
        const children = lines.map((line) => new Paragraph(xmlText(line)))
        const about = {
          id,
          author: xmlText(author),
          date: new Date(createdAt || 0),
          children,
          ...(answer > 0 && { parentId: id - answer }),
          // The library notes what is resolved only where a comment answers another, be it one that is not there.
          ...(resolved && { resolved, parentId: answer ? id - answer : -1 }),
        }
        return placed.has(`/${thread}`) ? [about] : []
      }),
    },
    footnotes: Object.fromEntries(context.footnotes.map((text, at) => [at + 1, { children: [new Paragraph(text)] }])),
    sections: [
      {
        properties: {
          page: {
            // The library turns the paper itself.
            size: { ...paper, orientation: isWide ? PageOrientation.LANDSCAPE : PageOrientation.PORTRAIT },
            margin: { top: inTwips(margin.top), right: inTwips(margin.right), bottom: inTwips(margin.bottom), left: inTwips(margin.left) },
          },
        },
        ...((headText || headNumber) && { headers: { default: new Header({ children: [runningLine(headText, headNumber, width)] }) } }),
        ...((footText || footNumber) && { footers: { default: new Footer({ children: [runningLine(footText, footNumber, width)] }) } }),
        children: children.length ? children : [new Paragraph({})],
      },
    ],
  })
  return withOwnFont(await Packer.toBuffer(document))
}
