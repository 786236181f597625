// The converter of Word files knows neither colours, sizes and fonts nor changes under review, equations and drawn words. Before it reads
// the file, each look gets a character style of its own, and what it would leave out becomes words.
import { DomUtils } from 'htmlparser2'
import { PAPER_TEXT } from '../../../shared/writing/paperLook.ts'
import type { Losses } from '../losses.ts'
import { all, at, childOf, childrenOf, first, numberOf, type OfficeParts, textOf, type Xml } from '../package.ts'
import { addedParagraphs } from './added.ts'
import { changeIn, type PlacedPicture, turnedWidth } from './changedPictures.ts'
import { columnsOf } from './columns.ts'
import { commentsOf, countComments, type WordComment } from './comments.ts'
import { Drawings, type Drawn, lengthIn, markOf } from './drawings.ts'
import { equationText } from './equations.ts'
import { leaveOutHidden } from './hidden.ts'
import { listNumbers } from './numbers.ts'
import { highlightName } from './tree.ts'
import { paperTwips } from './write.ts'

interface Change {
  author: string
  time: number
}
export interface Look {
  color?: string
  font?: string
  /** Pixels. */
  size?: number
  /** Who suggests to add and to strike the words: both, where they were struck again. */
  ins?: Change
  del?: Change
}
export interface PreparedWord {
  /** The main part, as the converter shall read it. */
  xml: string
  /** Notes and running lines that held hidden text, without it. */
  notes: Readonly<Record<string, string>>
  /** By the number of their style. */
  looks: readonly Look[]
  /** Pixels of the columns of each table, in the order in which the tables begin. */
  columns: readonly (readonly number[])[]
  /** Behind the cells, in their order. */
  shades: readonly string[]
  comments: readonly WordComment[]
  /** What Word had drawn, by the number of their mark in the text. */
  drawn: readonly Drawn[]
  /** In their order. */
  pictures: readonly PlacedPicture[]
}

export const lookName = (index: number): string => `zvLook${index}`

/** As Word names them. */
export const SIDES: Readonly<Record<string, string>> = { center: 'center', right: 'right', end: 'right', both: 'justify' }

const TWIPS = 15
/** Twips by which a task stands further in than the one that it belongs to. */
const TASK_INSET = 360
const DEEPEST_TASK = 8
/** Twips: lower rows are as high as their words anyway. */
const HIGH_ROW = 720
/** Of 240 for a single line: from there on somebody has chosen it. */
const WIDE_LINES = 340
const valOf = (holder: Xml | undefined, name: string) => childOf(holder, name)?.attribs['w:val']
const element = (name: string, attribs: Record<string, string>, children: unknown[] = []) =>
  ({ type: 'tag', name, attribs, children }) as unknown as Xml
const run = (text: string) => [element('w:t', { 'xml:space': 'preserve' }, [{ type: 'text', data: text }])]
const add = (holder: Xml, child: Xml) => void holder.children.push(child as never)
const remove = (holder: Xml | undefined, name: string) => {
  if (holder) holder.children = holder.children.filter((child) => !('name' in child && child.name === name))
}

// ── looks ────────────────────────────────────────────────────────────────────
/** Styles that become something else than a look. */
const MEANT = /^(?:heading|quote|intense quote|code|hyperlink|strong|list|table|horizontal|embedded|footnote|endnote|annotation)/i

function lookOf(properties: readonly (Xml | undefined)[]): Look {
  const said = (read: (one: Xml | undefined) => string | undefined) => properties.map(read).find((value) => value !== undefined)
  const color = said((one) => valOf(one, 'w:color'))
  const font = said((one) => childOf(one, 'w:rFonts')?.attribs['w:ascii'])
  const halfPoints = Number(said((one) => valOf(one, 'w:sz')))
  return {
    ...(color && /^[\da-f]{6}$/i.test(color) && !/^0{6}$/.test(color) && { color: `#${color.toLowerCase()}` }),
    ...(font && { font }),
    ...(halfPoints > 0 && { size: Math.round((halfPoints / 1.5) * 10) / 10 }),
  }
}

/** Files name the fonts of their theme by what they are for there: "minorHAnsi". */
function writeThemeFonts(parts: OfficeParts, roots: readonly (Xml | undefined)[]): void {
  const theme = parts.names.find((name) => /^word\/theme\/theme\d*\.xml$/i.test(name))
  const scheme = theme ? first(parts.root(theme), 'a:fontScheme') : undefined
  for (const fonts of roots.flatMap((root) => all(root, 'w:rFonts'))) {
    const use = fonts.attribs['w:asciiTheme']
    const face = use && at(scheme, use.startsWith('major') ? 'a:majorFont' : 'a:minorFont', 'a:latin')?.attribs.typeface
    if (face) fonts.attribs['w:ascii'] = face
  }
}

/** The fonts with which the usual programs begin, and ours. */
const PLAIN_FONTS = /^(?:Calibri|Aptos|Inter)$/

class Styles {
  readonly #byId = new Map<string, Xml>()
  /** What all words look like that say nothing themselves. */
  readonly usual: Look
  /** Of that, what differs from the look that every new document has: a letter in Times stays in Times. */
  readonly chosen: Pick<Look, 'font' | 'size'>
  /** How all paragraphs stand that say nothing themselves. */
  readonly usualParagraph: readonly (Xml | undefined)[]

  constructor(root: Xml | undefined) {
    const styles = childrenOf(root).filter(({ name }) => name === 'w:style')
    for (const style of styles) this.#byId.set(style.attribs['w:styleId'] ?? '', style)
    const normal = styles.find(({ attribs }) => attribs['w:type'] === 'paragraph' && attribs['w:default'] === '1')
    this.usual = lookOf([childOf(normal, 'w:rPr'), at(root, 'w:docDefaults', 'w:rPrDefault', 'w:rPr')])
    this.usualParagraph = [childOf(normal, 'w:pPr'), at(root, 'w:docDefaults', 'w:pPrDefault', 'w:pPr')]
    const { font, size } = this.usual
    this.chosen = {
      ...(font && !PLAIN_FONTS.test(font) && { font }),
      ...(size && Math.abs(size - PAPER_TEXT.size) > 0.7 && { size }),
    }
  }

  nameOf(id: string | undefined): string {
    return valOf(this.#byId.get(id ?? ''), 'w:name') ?? id ?? ''
  }

  isMeant(id: string | undefined): boolean {
    return MEANT.test(this.nameOf(id))
  }

  /** The style and those that it is based on, without the one of all paragraphs. */
  chain(id: string | undefined): readonly Xml[] {
    const found = new Set<Xml>()
    for (let style = this.#byId.get(id ?? ''); style && !found.has(style); style = this.#byId.get(valOf(style, 'w:basedOn') ?? '')) {
      if (style.attribs['w:default'] === '1') break
      found.add(style)
    }
    return [...found]
  }
}

// ── what the converter would leave out ───────────────────────────────────────
const holdsContent = (node: Xml | undefined) => ['w:t', 'v:imagedata', 'v:textpath', 'a:blip'].some((name) => first(node, name))
/** The converter reads words in drawings only in their older form, which has none of these around them. */
const WRAPPERS = ['wp:inline', 'wp:anchor', 'a:graphic', 'a:graphicData', 'wps:wsp', 'wps:txbx', 'wpg:wgp', 'wpg:grpSp', 'wpc:wpc']

/** The picture that a frame holds and nothing else. */
const pictureIn = (frame: Xml | undefined) =>
  at(frame, 'a:graphic', 'a:graphicData', 'pic:pic', 'pic:blipFill', 'a:blip')?.attribs['r:embed']

/** Down to the words: a picture among them needs its own. */
function unwrapWords(node: Xml): void {
  for (const child of childrenOf(node)) {
    if (child.name === 'w:txbxContent') continue
    unwrapWords(child)
    if (WRAPPERS.includes(child.name)) child.name = 'w:smartTag'
  }
}

/** What the converter does not know it leaves out, with all words inside. */
const KNOWN_AS: Readonly<Record<string, string>> = {
  'w:fldSimple': 'w:smartTag',
  'w:bdo': 'w:smartTag',
  'w:dir': 'w:smartTag',
  'm:oMathPara': 'w:smartTag',
  'w:cr': 'w:br',
  'w:ptab': 'w:tab',
}

/** How a word is said stands above it there. */
function openRuby(node: Xml): void {
  const said = textOf(childOf(node, 'w:rt')).trim()
  node.name = 'w:smartTag'
  node.children = childOf(node, 'w:rubyBase')?.children ?? []
  if (said) add(node, element('w:r', {}, run(`(${said})`)))
}

/** Signs of such fonts stand where no letters are, and would be empty boxes in any other. */
function nameSigns(node: Xml): void {
  const font = at(node, 'w:rPr', 'w:rFonts')?.attribs['w:ascii'] ?? ''
  if (!/^(?:Symbol|Wingdings|Webdings)/.test(font)) return
  const signs = (text: string) =>
    Array.from(text, (sign) => element('w:sym', { 'w:font': font, 'w:char': (sign.codePointAt(0) ?? 0).toString(16).toUpperCase() }))
  const isSigns = (child: Xml) => child.name === 'w:t' && /^[\uf020-\uf0ff]+$/.test(textOf(child))
  node.children = childrenOf(node).flatMap((child) => (isSigns(child) ? signs(textOf(child)) : child)) as never[]
}

/** The field of a form holds what was chosen only by its number. */
function writeChoice(node: Xml): void {
  const list = at(node, 'w:fldChar', 'w:ffData', 'w:ddList')
  const entries = childrenOf(list).filter(({ name }) => name === 'w:listEntry')
  const chosen = entries[Number(valOf(list, 'w:result') ?? valOf(list, 'w:default') ?? 0)]?.attribs['w:val']
  if (chosen) node.children.push(...(run(chosen) as never[]))
}

const OLD_SHAPES = ['v:shape', 'v:rect', 'v:roundrect', 'v:oval', 'v:line']
/** More words than a page shows are there for their look, as the faint letters behind a title. */
const MOST_SHOWN_WORDS = 2000
/** Twips in what Word measures drawings by. */
const UNITS: Readonly<Record<string, number>> = { in: 1440, cm: 567, mm: 56.7, pt: 20, px: 15 }

const isHigh = (text: string | undefined) => {
  const [, amount, unit = 'px'] = /^\s*([\d.]+)([a-z]{2})?/.exec(text ?? '') ?? []
  return Number(amount) * (UNITS[unit] ?? 0) > 10_000
}

/** Behind the text and about as high as the page. */
function isBackground(node: Xml): boolean {
  const anchor = first(node, 'wp:anchor')
  const drawn = OLD_SHAPES.flatMap((name) => all(node, name)).map(({ attribs }) => attribs.style ?? '')
  const isBehind = anchor
    ? anchor.attribs.behindDoc === '1' && (numberOf(childOf(anchor, 'wp:extent'), 'cy') ?? 0) / 635 > 10_000
    : drawn.some((style) => /z-index:\s*-/.test(style) && isHigh(/(?:^|;)\s*height:([^;]+)/.exec(style)?.[1]))
  return isBehind && all(node, 'w:t').map(textOf).join('').length > MOST_SHOWN_WORDS
}

/** Lines across the page are drawn this way too. */
const isDrawn = ({ attribs }: Xml) => attribs['o:hr'] === undefined

const channelsOf = (color: string | undefined, otherwise: number): number[] =>
  /^[\da-f]{6}$/i.test(color ?? '') ? [0, 2, 4].map((at) => Number.parseInt((color ?? '').slice(at, at + 2), 16)) : Array(3).fill(otherwise)

/** Grey is often a pattern: so many hundredths of one colour on another. Empty for white. */
function groundOf(shade: Xml | undefined): string {
  const { 'w:val': pattern = '', 'w:color': color, 'w:fill': fill } = shade?.attribs ?? {}
  const share = pattern === 'solid' ? 1 : Number(/^pct(\d+)$/.exec(pattern)?.[1] ?? 0) / 100
  const above = channelsOf(color, 0)
  const mixed = channelsOf(fill, 255).map((below, at) => Math.round(below + ((above[at] ?? 0) - below) * share))
  const ground = mixed.map((channel) => channel.toString(16).padStart(2, '0')).join('')
  return ground === 'ffffff' ? '' : `#${ground}`
}

/** Dark words can be read on it. */
function isPale(ground: string): boolean {
  const [r = 0, g = 0, b = 0] = channelsOf(ground.slice(1), 0)
  return 0.3 * r + 0.59 * g + 0.11 * b >= 100
}

interface Around {
  changes?: Pick<Look, 'ins' | 'del'>
  /** Of the paragraph's style. */
  base: readonly Xml[]
  /** Headings have sizes of their own, and code a font. */
  chosen?: Pick<Look, 'font' | 'size'>
}

class Preparation {
  readonly looks: Look[] = []
  readonly columns: number[][] = []
  /** Behind each cell that the converter will write, in their order; empty for none. */
  readonly shades: string[] = []
  readonly #numbers = new Map<string, number>()
  readonly lineHeights = new Map<Xml, number>()

  readonly drawn: Drawn[] = []

  readonly styles: Styles
  readonly losses: Losses
  readonly drawings: Drawings
  /** Twips between the margins of the page. */
  readonly room: number

  constructor(styles: Styles, losses: Losses, drawings: Drawings, room: number) {
    this.styles = styles
    this.losses = losses
    this.drawings = drawings
    this.room = room
  }

  visit(node: Xml, around: Around): void {
    const { name, attribs } = node
    if (name === 'w:r') writeChoice(node)
    if (name === 'w:r') nameSigns(node)
    if (name === 'w:r') this.#mark(node, around)
    if (name === 'w:delText') node.name = 'w:t'
    if (name === 'w:tbl') this.columns.push(columnsOf(node, this.room).map((width) => width / TWIPS))
    if (name === 'w:tr') fillRow(node)
    if (name === 'w:tc') this.#readShade(node)
    // Rows and paragraphs that are to go stay until somebody accepts it.
    if (name === 'w:trPr') remove(node, 'w:del')
    if (name === 'w:rPrChange' || name === 'w:pPrChange') this.losses.add('suggested change of format')
    if (name === 'w:trHeight' && (numberOf(node, 'w:val') ?? 0) >= HIGH_ROW) this.losses.add('row height')
    if (name === 'w:br' && attribs['w:type'] === 'page') this.losses.add('page break')
    if ((name === 'w:pageBreakBefore' || name === 'w:bidi') && !/^(?:0|false|off)$/.test(attribs['w:val'] ?? ''))
      this.losses.add(name === 'w:bidi' ? 'paragraph from right to left' : 'page break')
    if (name === 'w:tbl') this.#countTableLosses(node)
    if (name === 'w:p') this.#countTabStops(node)
    if (name === 'w:p') this.#readParagraphLook(node)
    node.name = KNOWN_AS[name] ?? node.name
    if (name === 'w:ruby') openRuby(node)
    if (name === 'w:altChunk') this.losses.add('embedded document')
    if ((name === 'w:pict' || name === 'w:drawing') && isBackground(node)) {
      this.losses.add('drawn background')
      this.#write(node, '')
    }
    if (name === 'w:pPr') remove(childOf(node, 'w:rPr'), 'w:del')
    if (name === 'm:oMath') this.#writeEquation(node)
    if (name === 'v:textpath') this.#writeDrawnWords(node)
    if (name === 'mc:AlternateContent') this.#choose(node)
    if (name === 'w:drawing') this.#openDrawing(node)
    if (name === 'w:cols' && Math.max(Number(attribs['w:num']) || 1, childrenOf(node).length) > 1) this.losses.add('column layout')
    if (name === 'w:pict' && !holdsContent(node)) this.#readOldShapes(node)
    // The converter would put a picture of the older form behind its paragraph.
    if (name === 'w:pict' && first(node, 'v:imagedata') && !first(node, 'w:txbxContent')) node.name = 'w:smartTag'
    const next = name === 'w:p' ? { ...around, base: this.#styleParagraph(node), chosen: this.#chosenFor(node) } : around
    const changes = isChange(node) ? { ...around.changes, ...changeOf(node) } : undefined
    if (changes) node.name = 'w:ins'
    for (const child of childrenOf(node)) this.visit(child, changes ? { ...next, changes } : next)
  }

  #countTableLosses(table: Xml): void {
    const style = this.styles.chain(valOf(childOf(table, 'w:tblPr'), 'w:tblStyle'))
    const borders = [table, ...style].flatMap((one) => [...all(one, 'w:tblBorders'), ...all(one, 'w:tcBorders')])
    const hasLines = borders.flatMap(childrenOf).some(({ attribs }) => !/^(?:nil|none)?$/.test(attribs['w:val'] ?? ''))
    if (!hasLines) this.losses.add('table without lines')
    // Colours of cells stay, those that come with the style of the table do not.
    if (style.some((one) => all(one, 'w:shd').some((shade) => groundOf(shade)))) this.losses.add('table style')
  }

  #readParagraphLook(node: Xml): void {
    const properties = childOf(node, 'w:pPr')
    const style = valOf(properties, 'w:pStyle')
    const chain = this.styles.chain(style).map((one) => childOf(one, 'w:pPr'))
    const isLook = (one: Xml) => (one.name === 'w:shd' ? !!groundOf(one) : one.name === 'w:pBdr' && childrenOf(one).length > 0)
    const looks = [properties, ...chain].flatMap(childrenOf).filter(isLook)
    if (looks.length && !this.styles.isMeant(style)) this.losses.add('framed or coloured paragraph')
    const spacing = [properties, ...chain, ...this.styles.usualParagraph]
      .map((one) => childOf(one, 'w:spacing'))
      .find((one) => one?.attribs['w:line'])
    const { 'w:line': line, 'w:lineRule': rule = 'auto' } = spacing?.attribs ?? {}
    // The usual distance is about that of a page here.
    if (rule === 'auto' && Number(line) >= WIDE_LINES && !/^(?:heading|code)/i.test(this.styles.nameOf(style)))
      this.lineHeights.set(node, Math.round(Number(line) / 10) / 20)
  }

  /** Here a tab leads to the next of places that are all equally far apart. */
  #countTabStops(paragraph: Xml): void {
    const tabs = childrenOf(paragraph).flatMap((run) => childrenOf(run).filter(({ name }) => name === 'w:tab')).length
    if (!tabs) return
    const properties = childOf(paragraph, 'w:pPr')
    const styles = this.styles.chain(valOf(properties, 'w:pStyle')).map((one) => childOf(one, 'w:pPr'))
    const stops = [properties, ...styles].flatMap((one) => childrenOf(childOf(one, 'w:tabs')))
    this.losses.add('tab stop', Math.min(tabs, stops.filter(({ attribs }) => attribs['w:val'] !== 'clear').length))
  }

  #readShade(cell: Xml): void {
    const properties = childOf(cell, 'w:tcPr')
    const merge = childOf(properties, 'w:vMerge')
    // It belongs to the cell above.
    if (merge && merge.attribs['w:val'] !== 'restart') return
    this.shades.push(groundOf(childOf(properties, 'w:shd')))
  }

  #chosenFor(paragraph: Xml): Pick<Look, 'font' | 'size'> {
    const { font, size } = this.styles.chosen
    const name = this.styles.nameOf(valOf(childOf(paragraph, 'w:pPr'), 'w:pStyle'))
    if (/^code/i.test(name)) return {}
    return { ...(font && { font }), ...(size && !/^(?:heading|title)/i.test(name) && { size }) }
  }

  #mark(node: Xml, { changes, base, chosen }: Around): void {
    const properties = childOf(node, 'w:rPr') ?? element('w:rPr', {})
    if (!node.children.includes(properties as never)) node.children.unshift(properties as never)
    const style = valOf(properties, 'w:rStyle')
    if (this.styles.isMeant(style) && !changes) return
    // Some programs write a highlight as the ground of the words.
    const ground = groundOf(childOf(properties, 'w:shd'))
    if (ground && isPale(ground) && !childOf(properties, 'w:highlight')) {
      add(properties, element('w:highlight', { 'w:val': highlightName(ground) }))
    }
    const inherited = [...this.styles.chain(style), ...base].map((one) => childOf(one, 'w:rPr'))
    const struckTwice = [properties, ...inherited].map((one) => childOf(one, 'w:dstrike')).find((one) => one)
    if (struckTwice && !/^(?:0|false|off)$/.test(struckTwice.attribs['w:val'] ?? '')) {
      remove(properties, 'w:strike')
      add(properties, element('w:strike', {}))
    }
    // The converter takes these from the words alone, not from their style.
    for (const name of ['w:b', 'w:i', 'w:u', 'w:strike', 'w:vertAlign']) {
      const said = [properties, ...inherited].map((one) => childOf(one, name)).find((one) => one)
      if (said && !childOf(properties, name)) add(properties, element(name, said.attribs))
    }
    const { usual } = this.styles
    const own = Object.fromEntries(
      Object.entries(lookOf([properties, ...inherited])).filter(([key, value]) => usual[key as keyof Look] !== value),
    ) as Look
    const look: Look = { ...chosen, ...own, ...changes }
    if (!Object.keys(look).length) return
    const key = JSON.stringify(look)
    const number = this.#numbers.get(key) ?? this.looks.push(look) - 1
    this.#numbers.set(key, number)
    remove(properties, 'w:rStyle')
    add(properties, element('w:rStyle', { 'w:val': lookName(number) }))
  }

  /** The styles that say how its words look; where it says nothing of its side, they do. */
  #styleParagraph(node: Xml): readonly Xml[] {
    const properties = childOf(node, 'w:pPr')
    const style = valOf(properties, 'w:pStyle')
    const chain = this.styles.chain(style)
    const side = chain.map((one) => valOf(childOf(one, 'w:pPr'), 'w:jc')).find((value) => value)
    if (properties && side && !childOf(properties, 'w:jc')) add(properties, element('w:jc', { 'w:val': side }))
    return this.styles.isMeant(style) ? [] : chain
  }

  #writeEquation(node: Xml): void {
    this.losses.add('equation')
    Object.assign(node, { name: 'w:r', attribs: {}, children: run(equationText(node)) })
  }

  #writeDrawnWords(node: Xml): void {
    this.losses.add('drawn text')
    const words = element('w:r', {}, run(node.attribs.string ?? ''))
    Object.assign(node, { name: 'w:p', attribs: {}, children: [words] })
  }

  /** Of alternatives, the older one unless it is empty. */
  #choose(node: Xml): void {
    const [newer, older] = [childOf(node, 'mc:Choice'), childOf(node, 'mc:Fallback')]
    // Where it is one picture, it has its size and its name only there.
    const isPicture = !!pictureIn(childOf(childOf(newer, 'w:drawing'), 'wp:inline', 'wp:anchor'))
    const chosen = !newer || (holdsContent(older) && !isPicture) ? older : newer
    if (chosen) chosen.name = 'mc:Fallback'
    node.children = chosen ? [chosen as never] : []
  }

  #openDrawing(node: Xml): void {
    const holdsWords = first(node, 'w:txbxContent')
    if (holdsWords) {
      node.name = 'w:pict'
      unwrapWords(node)
      return
    }
    if (first(node, 'a:blip')) return
    const isChart = first(node, 'c:chart') || first(node, 'cx:chart')
    const picture = this.drawings.pictureOf(node)
    const entries = picture || !first(node, 'dgm:relIds') ? [] : this.drawings.entriesOf(node)
    if (entries.length) this.losses.add('diagram kept as a list')
    else if (!picture) this.losses.add(isChart ? 'chart' : first(node, 'dgm:relIds') ? 'diagram' : 'shape')
    const drawn = picture ?? (entries.length ? { entries } : null)
    this.#write(node, drawn ? markOf(this.drawn.push(drawn) - 1) : '')
  }

  #readOldShapes(node: Xml): void {
    const shapes = OLD_SHAPES.flatMap((shape) => all(node, shape)).filter(isDrawn)
    const picture = shapes.length ? this.drawings.pictureOfOld(node) : null
    if (picture) this.#write(node, markOf(this.drawn.push(picture) - 1))
    else this.losses.add('shape', shapes.length)
  }

  #write(node: Xml, words: string): void {
    Object.assign(node, { name: 'w:t', attribs: { 'xml:space': 'preserve' }, children: [{ type: 'text', data: words }] })
  }
}

function prepend(paragraph: Xml, runs: readonly Xml[]): void {
  const properties = childOf(paragraph, 'w:pPr')
  paragraph.children.splice(properties ? paragraph.children.indexOf(properties as never) + 1 : 0, 0, ...(runs as never[]))
}

/** A first letter as high as several lines is a paragraph there, and its word would begin without it. */
function joinInitials(root: Xml | undefined): void {
  for (const initial of all(root, 'w:p')) {
    const next = DomUtils.nextElementSibling(initial) as Xml | null
    if (!/^(?:drop|margin)$/.test(at(initial, 'w:pPr', 'w:framePr')?.attribs['w:dropCap'] ?? '') || next?.name !== 'w:p') continue
    const runs = childrenOf(initial).filter(({ name }) => name !== 'w:pPr')
    for (const one of runs) remove(childOf(one, 'w:rPr'), 'w:sz')
    prepend(next, runs)
    DomUtils.removeElement(initial)
  }
}

/** Twips between the margins. */
function roomOf(section: Xml | undefined): number {
  const margins = childOf(section, 'w:pgMar')
  const [left = 1440, right = 1440] = ['w:left', 'w:right'].map((side) => numberOf(margins, side))
  return (numberOf(childOf(section, 'w:pgSz'), 'w:w') ?? paperTwips.letter.width) - left - right
}

/** A row may begin further in: the converter would put its cells below the columns before theirs. */
function fillRow(row: Xml): void {
  const properties = childOf(row, 'w:trPr')
  const columns = Number(valOf(properties, 'w:gridBefore'))
  if (!properties || !(columns > 0 && columns < 64)) return
  const span = element('w:tcPr', {}, [element('w:gridSpan', { 'w:val': String(columns) })])
  row.children.splice(row.children.indexOf(properties as never) + 1, 0, element('w:tc', {}, [span, element('w:p', {})]) as never)
}

/** The suggestion to add or take away all words of a paragraph: its number comes and goes with them. */
function changeOfAll(paragraph: Xml): Xml | undefined {
  const [one, ...others] = childrenOf(paragraph).filter((child) => textOf(child))
  return one && isChange(one) && others.every(({ name }) => name === one.name) ? (changeOfAll(one) ?? one) : undefined
}

const isChange = ({ name, attribs }: Xml) => /^w:(?:ins|del|moveTo|moveFrom)$/.test(name) && attribs['w:author'] !== undefined
function changeOf({ name, attribs }: Xml): Pick<Look, 'ins' | 'del'> {
  const kind = name === 'w:del' || name === 'w:moveFrom' ? 'del' : 'ins'
  return { [kind]: { author: attribs['w:author'] || 'Unknown', time: Date.parse(attribs['w:date'] ?? '') || 0 } }
}

/** The converter leaves out how wide they are, and at which side those stand that float beside the words. */
function picturesIn(node: Xml, style = ''): PlacedPicture[] {
  const named = (side: string | undefined) => (side === 'center' || side === 'right' ? { side } : {})
  if (node.name === 'v:imagedata' && node.attribs['r:id'] !== undefined) {
    const side = /mso-position-horizontal:\s*(\w+)/.exec(style)?.[1]
    return [{ width: lengthIn(style, 'width'), ...named(side) }]
  }
  if (pictureIn(node)) {
    const side = textOf(at(node, 'wp:positionH', 'wp:align')).trim()
    const change = changeIn(node)
    return [{ width: Math.round(turnedWidth(node, change) / 9525), ...named(side), ...(change && { change }) }]
  }
  const own = node.name.startsWith('v:') ? (node.attribs.style ?? style) : style
  return childrenOf(node).flatMap((child) => picturesIn(child, own))
}

// ── contents ─────────────────────────────────────────────────────────────────
const ENTRY = /^(?:toc|contents) (\d)$/i

/** The lines that Word made of the headings become contents here, which are made of them too. */
function readContents(root: Xml | undefined, preparation: Preparation): void {
  const { styles, drawn } = preparation
  const styleOf = (node: Xml | undefined) => styles.nameOf(valOf(childOf(node, 'w:pPr'), 'w:pStyle'))
  const paragraphs = all(root, 'w:p')
  if (!paragraphs.some((paragraph) => /^heading \d$/i.test(styleOf(paragraph)))) return
  let place: { runs: Xml; contents: { levels: number } } | null = null
  for (const [index, paragraph] of paragraphs.entries()) {
    const level = Number(ENTRY.exec(styleOf(paragraph))?.[1])
    if (!level) {
      place = null
      continue
    }
    // A field that begins has to end: its signs stay, and nothing of its words.
    const signs = all(paragraph, 'w:r').filter((one) => childOf(one, 'w:fldChar', 'w:instrText'))
    for (const one of signs) one.children = one.children.filter((child) => 'name' in child && /^w:(?:fldChar|instrText)$/.test(child.name))
    if (place) {
      place.contents.levels = Math.max(place.contents.levels, level)
      for (const one of signs) add(place.runs, one)
      DomUtils.removeElement(paragraph)
      continue
    }
    const title = paragraphs[index - 1]
    if (title && /^toc heading$/i.test(styleOf(title))) DomUtils.removeElement(title)
    const contents = { levels: level }
    const mark = element('w:r', {}, run(markOf(drawn.push(contents) - 1)))
    paragraph.children = [mark, ...signs] as never
    place = { runs: paragraph, contents }
  }
}

/** Here every list counts in figures. Words and letters of deeper levels are usual, and nobody misses them. */
function countNumberings(parts: OfficeParts, root: Xml | undefined, losses: Losses): void {
  const numbering = parts.root('word/numbering.xml')
  const used = new Set(all(root, 'w:numId').map(({ attribs }) => attribs['w:val']))
  const kinds = childrenOf(numbering)
    .filter(({ name, attribs }) => name === 'w:num' && used.has(attribs['w:numId']))
    .map((one) => valOf(one, 'w:abstractNumId'))
  for (const kind of new Set(kinds)) {
    const list = childrenOf(numbering).find(({ name, attribs }) => name === 'w:abstractNum' && attribs['w:abstractNumId'] === kind)
    const format = valOf(childOf(list, 'w:lvl'), 'w:numFmt') ?? 'decimal'
    if (!/^(?:decimal|decimalZero|bullet|none)$/.test(format)) losses.add('numbering by letters or words')
  }
}

/** Links and pictures whose targets are gone, or lie on somebody else's disk: the converter would read nothing at all. */
function forgetMissing(parts: OfficeParts, name: string, root: Xml | undefined, losses: Losses): boolean {
  const targets = new Map(parts.relations(name).map(({ id, target }) => [id, target]))
  let isChanged = false
  const forget = (nodes: readonly Xml[], key: string, isThere: (target: string) => boolean) => {
    let count = 0
    for (const { attribs } of nodes) {
      const target = targets.get(attribs[key] ?? '')
      if (attribs[key] === undefined || (target !== undefined && isThere(target))) continue
      delete attribs[key]
      count++
    }
    isChanged ||= count > 0
    return count
  }
  const isPart = (target: string) => parts.bytes(target) !== undefined
  for (const link of ['w:hyperlink', 'a:hlinkClick']) forget(all(root, link), 'r:id', () => true)
  const pictures = all(root, 'a:blip')
  forget(pictures, 'r:link', () => false)
  forget(pictures, 'r:embed', isPart)
  const lost = pictures.filter(({ attribs }) => attribs['r:embed'] === undefined).length
  losses.add('picture', lost + forget(all(root, 'v:imagedata'), 'r:id', isPart))
  return isChanged
}

export function prepareWord(parts: OfficeParts, main: string, losses: Losses): PreparedWord {
  const root = parts.root(main)
  forgetMissing(parts, main, root, losses)
  writeThemeFonts(parts, [root, parts.root('word/styles.xml')])
  const styles = new Styles(parts.root('word/styles.xml'))
  const hide = (part: Xml) => {
    const count = leaveOutHidden(part, (style) => styles.chain(style).map((one) => childOf(one, 'w:rPr')))
    losses.add('hidden text', count)
    return count > 0
  }
  if (root) hide(root)
  const notes: Record<string, string> = {}
  for (const name of parts.names.filter((one) => /^word\/(?:footnotes|endnotes|header\d*|footer\d*)\.xml$/i.test(one))) {
    const part = parts.root(name)
    if (!part) continue
    const isChanged = [/notes/.test(name) && forgetMissing(parts, name, part, losses), hide(part)].includes(true)
    if (isChanged) notes[name] = DomUtils.getOuterHTML(part, { xmlMode: true })
  }
  joinInitials(root)
  const added = addedParagraphs(root, losses)
  const preparation = new Preparation(styles, losses, new Drawings(parts, main), roomOf(first(root, 'w:sectPr')))
  readContents(root, preparation)
  const numbers = listNumbers(parts, root, styles)
  for (const [paragraph, label] of numbers.labels) {
    const properties = childOf(paragraph, 'w:pPr')
    if (label) prepend(changeOfAll(paragraph) ?? paragraph, [element('w:r', {}, run(`${label} `))])
    // Its number has become words: a list would count it again.
    remove(properties, 'w:numPr')
    if (properties) add(properties, element('w:numPr', {}, [element('w:ilvl', { 'w:val': '0' }), element('w:numId', { 'w:val': '0' })]))
  }
  // With the numbers among the words that they are about.
  const comments = commentsOf(parts, root)
  // Drawn by hand, they have no words.
  losses.add('comment', Math.max(0, countComments(parts) - comments.length))
  if (root) preparation.visit(root, { base: [] })
  // After their words, which may begin with the box of a task.
  for (const node of all(root, 'w:p')) {
    const properties = childOf(node, 'w:pPr')
    const isItem = numbers.listed.has(node)
    const isMeant = isItem || /^(?:table heading|list continue|(?:intense )?quote)/i.test(styles.nameOf(valOf(properties, 'w:pStyle')))
    const side = isMeant ? SIDES[valOf(properties, 'w:jc') ?? ''] : undefined
    const lineHeight = preparation.lineHeights.get(node)
    const number = numbers.items.get(node)
    const inset = first(node, 'w14:checkbox') ? (numberOf(childOf(properties, 'w:ind'), 'w:left') ?? 0) : 0
    const depth = Math.min(DEEPEST_TASK, Math.floor(inset / TASK_INSET))
    const look = {
      ...(added.has(node) && { added: true as const }),
      ...(lineHeight && { lineHeight }),
      ...(side && { side }),
      ...(depth > 0 && { depth }),
      ...(number && { number }),
    }
    // An item without words is told apart from a list that begins further in.
    if (Object.keys(look).length || (isItem && !textOf(node)))
      add(node, element('w:r', {}, run(markOf(preparation.drawn.push({ paragraph: look }) - 1))))
  }
  losses.add('page colour', /^[\da-f]{6}$/i.test(childOf(root, 'w:background')?.attribs['w:color'] ?? '') ? 1 : 0)
  countNumberings(parts, root, losses)
  const { looks, columns, shades, drawn } = preparation
  const pictures = root ? picturesIn(root) : []
  return { xml: root ? DomUtils.getOuterHTML(root, { xmlMode: true }) : '', notes, looks, columns, shades, comments, drawn, pictures }
}
