// Paragraphs, lists and tables.
import {
  AlignmentType,
  BookmarkEnd,
  BookmarkStart,
  BorderStyle,
  CheckBox,
  HeadingLevel,
  type ILevelsOptions,
  type IParagraphOptions,
  LevelFormat,
  LineRuleType,
  Paragraph,
  type ParagraphChild,
  ShadingType,
  Table,
  TableCell,
  TableLayoutType,
  TableRow,
  TextRun,
  WidthType,
} from 'docx'
import { withoutCommentMarks } from '../../../shared/writing/commentMarks.ts'
import { PAPER_HEADINGS, PAPER_TEXT } from '../../../shared/writing/paperLook.ts'
import { hexColor, xmlText } from '../ooxml.ts'
import { contentsOf } from './contents.ts'
import { anchorOf, changeAs, runsOf, type WordContext } from './runs.ts'
import { childrenOf, type Element, elementsOf, isElement, type Node, stylesOf, textOf } from './tree.ts'

type Block = Paragraph | Table

export interface BlockContext extends WordContext {
  /** One for each numbered list, so that each begins where it should. */
  numberings: { reference: string; levels: ILevelsOptions[] }[]
  /** How many places have a name that links lead to. */
  places: number
}
/** What paragraphs take over from where they stand. */
interface Place {
  style?: string
  /** Of the cell that it stands in. */
  align?: string | undefined
  /** The depth in lists. */
  level?: number
  marker?: 'bullet' | 'done' | 'open' | { reference: string }
  /** Another item follows. */
  isTight?: boolean
  /** A table keeps no distance itself. */
  isBelowTable?: boolean
}

const STEP = 360
const PX = 15
const DEEPEST = 8
/** Pixels between the items of a list. */
const ITEM_GAP = 5

const HEADINGS = { h1: 'HEADING_1', h2: 'HEADING_2', h3: 'HEADING_3', h4: 'HEADING_4', h5: 'HEADING_5', h6: 'HEADING_6' } as const
const INLINE: ReadonlySet<string> = new Set('a b br code del em i img ins mark s small span strike strong sub sup u'.split(' '))
const FORMATS = [LevelFormat.DECIMAL, LevelFormat.LOWER_LETTER, LevelFormat.LOWER_ROMAN] as const
const SIGNS = ['•', '◦', '▪'] as const

/** Further paragraphs of an item. By this name Word and its like know that the list goes on. */
export const CONTINUED = 5
export const continuedStyle = (level: number): string => `ListContinue${level ? level + 1 : ''}`
export const indentOf = (level: number) => ({ left: STEP * (level + 1), hanging: STEP })

export const BULLETS = {
  reference: 'bullets',
  levels: Array.from({ length: DEEPEST + 1 }, (_, level) => ({
    level,
    format: LevelFormat.BULLET,
    text: SIGNS[level % SIGNS.length] ?? '•',
    alignment: AlignmentType.LEFT,
    style: { paragraph: { indent: indentOf(level) } },
  })),
}

function newNumbering(context: BlockContext, at: number, start: number): string {
  const reference = `numbers-${context.numberings.length + 1}`
  const levels = Array.from({ length: DEEPEST + 1 }, (_, level) => ({
    level,
    format: FORMATS[level % FORMATS.length] ?? LevelFormat.DECIMAL,
    text: `%${level + 1}.`,
    alignment: AlignmentType.LEFT,
    start: level === at ? start : 1,
    style: { paragraph: { indent: indentOf(level) } },
  }))
  context.numberings.push({ reference, levels })
  return reference
}

const ALIGNMENTS: Readonly<Record<string, IParagraphOptions['alignment']>> = {
  center: AlignmentType.CENTER,
  right: AlignmentType.RIGHT,
  justify: AlignmentType.JUSTIFIED,
}

function paragraph(element: Element | null, children: readonly ParagraphChild[], place: Place, more: IParagraphOptions = {}): Paragraph {
  const { style, level = 0, marker } = place
  const styles = element && stylesOf(element)
  const alignment = ALIGNMENTS[styles?.get('text-align') ?? place.align ?? '']
  // A length would be one for letters of a single size.
  const spacing = Number(styles?.get('line-height') ?? Number.NaN)
  const inset = Number.parseFloat(styles?.get('margin-left') ?? '')
  const distances = {
    ...(spacing > 0 && { line: Math.round(spacing * 200), lineRule: LineRuleType.AUTO }),
    ...(place.isTight && { after: ITEM_GAP * PX }),
    ...(place.isBelowTable && { before: (more.heading ? PAPER_HEADINGS[2].above : PAPER_TEXT.gap) * PX }),
  }
  const isTask = marker === 'done' || marker === 'open'
  const isContinued = place.level !== undefined && !marker && level < CONTINUED
  const numbering = marker && !isTask ? { reference: marker === 'bullet' ? BULLETS.reference : marker.reference, level } : undefined
  return new Paragraph({
    ...((style || isContinued) && { style: style ?? continuedStyle(level) }),
    ...(alignment && { alignment }),
    ...(Object.keys(distances).length > 0 && { spacing: distances }),
    ...(numbering && { numbering }),
    ...(!numbering && isTask && { indent: indentOf(level) }),
    ...(!numbering && !isTask && inset > 0 && { indent: { left: Math.round(inset * PX) } }),
    ...more,
    children: isTask ? [new CheckBox({ checked: marker === 'done' }), new TextRun(' '), ...children] : children,
  })
}

export function blocksOf(nodes: readonly Node[], context: BlockContext, place: Place = {}): Block[] {
  const blocks: Block[] = []
  let { marker } = place
  let loose: Node[] = []
  /** A sign stands before the first paragraph only. */
  const here = (): Place => {
    const own = { ...place, marker, isBelowTable: blocks.at(-1) instanceof Table }
    marker = undefined
    return own
  }
  const loosePicture = () => {
    const [only, ...more] = loose.filter((node) => textOf(node).trim() || isElement(node))
    return !more.length && isElement(only) && only.name === 'img' ? only : null
  }
  const settle = () => {
    // A picture by itself says at which side it stands.
    const isFilled = loose.some((node) => textOf(node).trim() || isElement(node))
    const picture = loosePicture()
    if (isFilled) blocks.push(paragraph(picture, runsOf(loose, context), here(), picture ? newEnd(picture, context) : {}))
    loose = []
  }
  for (const node of nodes) {
    // Two below each other would be one line, which no page parts.
    if (isElement(node) && node.name === 'img' && loosePicture()) settle()
    if (!isElement(node) || INLINE.has(node.name)) {
      loose.push(node)
      continue
    }
    settle()
    blocks.push(...blockOf(node, context, here))
  }
  settle()
  return blocks
}

function newEnd(node: Element, context: BlockContext): IParagraphOptions | undefined {
  const change = context.newEnds.get(node)
  return change && { run: { insertion: changeAs(change, context) } }
}

/** The library would give all of them the same number, and Word finds only one. */
function marked(name: string, words: readonly ParagraphChild[], context: BlockContext): ParagraphChild[] {
  context.places++
  const { places } = context
  // Its types name only the whole mark.
  return [new BookmarkStart(name, places), ...words, new BookmarkEnd(places)] as ParagraphChild[]
}

function blockOf(node: Element, context: BlockContext, here: () => Place): Block[] {
  const { name, attribs } = node
  const inside = () => runsOf(childrenOf(node), context)
  const end = () => newEnd(node, context)
  if (name === 'p') return [paragraph(node, inside(), here(), end())]
  if (name in HEADINGS) {
    const words = attribs.id ? marked(anchorOf(attribs.id), inside(), context) : inside()
    return [
      paragraph(node, words, { ...here(), style: undefined }, { heading: HeadingLevel[HEADINGS[name as keyof typeof HEADINGS]], ...end() }),
    ]
  }
  if (name === 'ul' || name === 'ol') return listOf(node, context, here())
  if (name === 'blockquote') return blocksOf(childrenOf(node), context, { ...here(), style: 'Quote' })
  if (name === 'pre') {
    const lines = xmlText(withoutCommentMarks(textOf(node)))
      .replace(/\n$/, '')
      .split('\n')
    const runs = lines.map((text, at) => new TextRun({ text, ...(at > 0 && { break: 1 }) }))
    return [paragraph(null, runs, { ...here(), style: 'Code' })]
  }
  if (name === 'hr') return [paragraph(null, [], { style: 'HorizontalLine' })]
  if (name === 'table') return tableOf(node, context)
  if (attribs.class === 'contents') return contentsOf(node, context.width * PX)
  if (attribs.class === 'embed') return [paragraph(null, inside(), { ...here(), style: 'Embed' })]
  return blocksOf(childrenOf(node), context, here())
}

function listOf(list: Element, context: BlockContext, around: Place): Block[] {
  const level = Math.min(DEEPEST, around.level === undefined ? 0 : around.level + 1)
  const isTasks = list.attribs['data-type'] === 'taskList'
  const reference = list.name === 'ol' ? newNumbering(context, level, Number(list.attribs.start) || 1) : null
  const items = elementsOf(list)
  return items.flatMap((item, at) => {
    const isTight = around.level !== undefined || at < items.length - 1
    const marker = isTasks ? (item.attribs['data-checked'] === 'true' ? 'done' : 'open') : reference ? { reference } : 'bullet'
    const content = childrenOf(item).filter((child) => !isElement(child) || child.name !== 'label')
    const blocks = blocksOf(content, context, { level, marker, isTight })
    return blocks.length ? blocks : [paragraph(null, [], { level, marker, isTight })]
  })
}

/** With so many columns words are smaller, as on the page. */
const CROWDED = 8

// ── tables ───────────────────────────────────────────────────────────────────
const spanOf = (cell: Element, name: 'colspan' | 'rowspan') => Math.min(100, Math.max(1, Number(cell.attribs[name]) || 1))

/** Twips. What the columns ask for, made to fit the page. */
function columnWidths(table: Element, count: number, most: number): number[] {
  const group = elementsOf(table).find(({ name }) => name === 'colgroup')
  const asked = (group ? elementsOf(group) : []).map((column) => Number.parseFloat(stylesOf(column).get('width') ?? '') * PX)
  const known = asked.filter((width) => width > 0)
  const usual = known.length
    ? Math.max(600, (most - known.reduce((sum, width) => sum + width, 0)) / Math.max(1, count - known.length))
    : most / count
  const widths = Array.from({ length: count }, (_, at) => ((asked[at] ?? 0) > 0 ? (asked[at] ?? 0) : usual))
  const total = widths.reduce((sum, width) => sum + width, 0)
  return widths.map((width) => Math.max(1, Math.floor(total > most ? (width * most) / total : width)))
}

function tableOf(table: Element, context: BlockContext): Block[] {
  const parts = elementsOf(table)
  const rows = parts.flatMap((part) => (part.name === 'tr' ? [part] : /^t(?:head|body|foot)$/.test(part.name) ? elementsOf(part) : []))
  const cells = rows.map((row) => elementsOf(row).filter(({ name }) => name === 'td' || name === 'th'))
  const count = Math.max(0, ...cells.map((row) => row.reduce((sum, cell) => sum + spanOf(cell, 'colspan'), 0)))
  if (!count) return []
  const widths = columnWidths(table, count, context.width * PX)
  const head = parts.find(({ name }) => name === 'thead')
  const repeated = new Set(head ? elementsOf(head) : [])
  const edge = { style: BorderStyle.SINGLE, size: 4, color: '999999' }
  const addedRow = (row: Element | undefined) => {
    const change = row && context.newEnds.get(row)
    return change && { insertion: changeAs(change, context) }
  }
  const own: BlockContext = context
  const isCrowded = count >= CROWDED
  const styleOf = (cell: Element) => `${cell.name === 'th' ? 'TableHeading' : 'TableText'}${isCrowded ? 'Small' : ''}`
  // What fits on one line in a cell here does so there: its line takes half a pixel on each side.
  const aside = isCrowded ? 60 : 97
  return [
    new Table({
      columnWidths: widths,
      width: { size: widths.reduce((sum, width) => sum + width, 0), type: WidthType.DXA },
      layout: TableLayoutType.FIXED,
      margins: { top: isCrowded ? 45 : 75, bottom: isCrowded ? 45 : 75, left: aside, right: aside },
      borders: { top: edge, bottom: edge, left: edge, right: edge, insideHorizontal: edge, insideVertical: edge },
      rows: cells.map(
        (row, at) =>
          new TableRow({
            cantSplit: true,
            // "False" is read as true by some.
            ...(repeated.has(rows[at] as Element) && { tableHeader: true }),
            ...addedRow(rows[at]),
            children: row.map((cell) => {
              const look = stylesOf(cell)
              const blocks = blocksOf(childrenOf(cell), own, { style: styleOf(cell), align: look.get('text-align') })
              const ground = hexColor(look.get('background-color'))
              const [columnSpan, rowSpan] = [spanOf(cell, 'colspan'), spanOf(cell, 'rowspan')]
              return new TableCell({
                // A cell ends with a paragraph.
                children: blocks.at(-1) instanceof Paragraph ? blocks : [...blocks, new Paragraph({})],
                ...(ground && { shading: { type: ShadingType.CLEAR, fill: ground } }),
                ...(columnSpan > 1 && { columnSpan }),
                ...(rowSpan > 1 && { rowSpan }),
              })
            }),
          }),
      ),
    }),
  ]
}
