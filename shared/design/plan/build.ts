// Lays a written text out as a publication: a title, columns through as many pages as it takes, and what repeats on them.
import { newId } from '../../newId.ts'
import { type BrandKit, DEFAULT_BRAND_KIT } from '../../records/document.ts'
import { BASE_LAYER } from '../body.ts'
import { readableTextOn } from '../brand.ts'
import { flowStory } from '../flow/flowStory.ts'
import { noteMarksIn, withoutNoteMarks } from '../flow/notes.ts'
import { reflowStories, storyParagraphs } from '../flow/reflow.ts'
import { buildTypeScale, defaultParagraphStyles, fontOf, type TypeScale } from '../flow/styles.ts'
import type { FlowParagraph, Measure } from '../flow/types.ts'
import { measuredText } from '../flow/words.ts'
import type { DesignSizePreset } from '../sizes.ts'
import { rectAt, textAt } from '../templates/elements.ts'
import { type DesignText, type DesignTextBlock, designTextStats } from '../text.ts'
import { isTextFrame } from '../threads.ts'
import type { DesignBody, DesignElement, DesignMaster, DesignPage, FlowLine, Sides } from '../types.ts'
import type { LayoutPlan } from './advice.ts'
import { type FloatingElement, type Grid, planFloatingElements } from './floats.ts'
import { findLook, type LayoutStyle, USUAL_LOOK } from './looks.ts'

type Size = Pick<DesignSizePreset, 'w' | 'h' | 'category'>
export interface DesignPlanInput {
  content: DesignText
  size: Size
  brand?: BrandKit
  style?: LayoutStyle
  plan?: LayoutPlan
  measure: Measure
  maxPages: number
}
export interface PlannedDesign {
  body: DesignBody
  pages: number
  /** Text is left over after the last page that was allowed. */
  overset: boolean
  words: number
}

const { round } = Math
const GUTTER = 0.028
const MOST_COLUMNS = 6
const WHITE = { type: 'solid', color: '#ffffff' } as const
const RULE = '#e7e5e4'
const MASTER_ID = 'master-body'
const TITLE_LEADING = 1.22
const SUBTITLE_LEADING = 1.4
/** Pages that are filled in one go. */
const PAGES_AT_ONCE = 2
const Z = { ground: 1, title: 2, frame: 3 }

interface Setting {
  size: Size
  style: LayoutStyle
  scale: TypeScale
  grid: Grid
  measure: Measure
}

function settingOf({ size, brand = DEFAULT_BRAND_KIT, style, plan, measure }: DesignPlanInput): Setting {
  const look = style ?? findLook(plan?.styleId) ?? USUAL_LOOK
  const short = Math.min(size.w, size.h)
  const margin = round(short * look.marginRatio)
  const columns = Math.min(MOST_COLUMNS, Math.max(1, plan?.columns ?? look.columns))
  const boxW = size.w - 2 * margin
  const gutter = round(short * GUTTER)
  const colW = (boxW - gutter * (columns - 1)) / columns
  return { size, style: look, measure, grid: { columns, colW, gutter, margin, boxW }, scale: buildTypeScale(look, brand, colW) }
}

interface Line {
  text: string
  fontSize: number
  bold: boolean
}
function countLines({ text, fontSize, bold }: Line, { scale, grid, measure }: Setting): number {
  const look = { fontSize, bold, fontFamily: scale.headFamily }
  const style = { ...look, lineHeight: 1, align: 'left' as const, font: fontOf(look) }
  const frame = { id: 'title', x: 0, y: 0, w: grid.boxW, h: 1e6 }
  return Math.max(1, flowStory({ paragraphs: [{ text, style }], frames: [frame], measure }).filled[0]?.lines.length ?? 1)
}

/** The title with what belongs to it, and where the text begins below. */
function makeOpener({ blocks }: DesignText, setting: Setting): { elements: DesignElement[]; bottom: number } {
  const { scale, grid, style, size } = setting
  const { margin: x, boxW: w } = grid
  const textOf = (kind: 'title' | 'subtitle') => blocks.flatMap((block) => (block.kind === kind ? block.text : []))[0]
  const title = textOf('title')
  if (!title) return { elements: [], bottom: x }
  const subtitle = textOf('subtitle')
  const room = round(scale.title * 0.5)
  const titleH = round(scale.title * TITLE_LEADING * countLines({ text: title, fontSize: scale.title, bold: true }, setting))
  const subtitleLines = subtitle ? countLines({ text: subtitle, fontSize: scale.subtitle, bold: false }, setting) : 0
  const subtitleH = round(scale.subtitle * SUBTITLE_LEADING * subtitleLines)
  const gap = round(scale.body * 0.5)
  const onBand = style.titleBand ? readableTextOn(scale.accent) : undefined
  const font = scale.headFamily
  const elements: DesignElement[] = []
  if (onBand) {
    // A longer subtitle takes its band along.
    const h = titleH + 2 * room + (subtitle ? Math.max(round(scale.subtitle * 1.6), gap + subtitleH) : 0)
    elements.push(rectAt({ id: `band-${newId()}`, x: 0, y: 0, w: size.w, h, z: Z.ground }, scale.accent))
  }
  let y = onBand ? room : x
  const titleLook = { text: title, size: scale.title, color: onBand ?? scale.ink, font, bold: true, lineHeight: TITLE_LEADING }
  elements.push(textAt({ id: `title-${newId()}`, x, y, w, h: titleH, z: Z.title }, titleLook))
  y += titleH
  if (subtitle) {
    const look = { text: subtitle, size: scale.subtitle, color: onBand ?? scale.muted, font, lineHeight: SUBTITLE_LEADING }
    elements.push(textAt({ id: `subtitle-${newId()}`, x, y: y + gap, w, h: subtitleH, z: Z.title }, look))
    y += gap + subtitleH
  }
  return { elements, bottom: Math.max(x, y + (onBand ? room : 0) + round(scale.body * 1.6)) }
}

function makeMaster({ blocks }: DesignText, { scale, grid, style, size }: Setting): DesignMaster {
  const { margin, boxW: w } = grid
  const title = blocks.flatMap((block) => (block.kind === 'title' ? block.text : []))[0]
  const h = round(scale.caption * 1.6)
  const look = { size: scale.caption, color: scale.muted, font: scale.headFamily }
  const elements: DesignElement[] = []
  if (style.runningHead && title) {
    const y = round(margin * 0.42)
    elements.push(textAt({ id: `head-${newId()}`, x: margin, y, w, h, z: Z.ground }, { ...look, text: title }))
    elements.push(rectAt({ id: `rule-${newId()}`, x: margin, y: y + round(scale.caption * 1.9), w, h: 1, z: Z.ground }, RULE))
  }
  if (style.folio) {
    const place = { id: `folio-${newId()}`, x: margin, y: size.h - round(margin * 0.62), w, h, z: Z.ground }
    elements.push(textAt(place, { ...look, text: '{#}', align: 'center' }))
  }
  return { id: MASTER_ID, name: 'Master A', elements }
}

interface PagesInput {
  pageCount: number
  grid: Grid
  height: number
  firstPageTop: number
  openerElements: readonly DesignElement[]
  floats: readonly FloatingElement[]
  storyId: string
}

export function buildFlowPages({ pageCount, grid, height, firstPageTop, openerElements, floats, storyId }: PagesInput): DesignPage[] {
  const { columns, colW, gutter, margin } = grid
  const gap = round(gutter * 0.8)
  return Array.from({ length: pageCount }, (_, index): DesignPage => {
    const textTop = index ? margin : firstPageTop
    const textBottom = height - margin
    let [top, bottom] = [textTop, textBottom]
    const own = floats.filter(({ at }) => Math.min(pageCount - 1, Math.floor(at * pageCount)) === index)
    const placed = own.map(({ element }, order): DesignElement => {
      if (order % 2) {
        const y = Math.max(top, bottom - element.h)
        bottom = y - gap
        return { ...element, y }
      }
      const y = top
      top += element.h + gap
      return { ...element, y }
    })
    const frames = Array.from({ length: columns }, (__, column): DesignElement => {
      const x = round(margin + column * (colW + gutter))
      const place = { x, y: round(textTop), w: round(colW), h: Math.max(1, round(textBottom - textTop)), z: Z.frame }
      return { id: `frame-${index}-${column}`, type: 'text', ...place, paragraphs: [], storyId, storyOrder: index * 100 + column }
    })
    return {
      id: `pg-${index + 1}`,
      background: WHITE,
      elements: [...(index ? [] : openerElements), ...placed, ...frames],
      ...(!index && { masterId: null }),
    }
  })
}

const PARAGRAPHS_AT_ONCE = 40

/** As high as all of it would stand in one column, at the least. Measures every word, bit by bit. */
function* heightOf(paragraphs: readonly FlowParagraph[], { grid, measure }: Setting): Generator<void, { text: number; gap: number }> {
  let [text, gap] = [0, 0]
  for (const [index, { text: words, style }] of paragraphs.entries()) {
    if (index % PARAGRAPHS_AT_ONCE === PARAGRAPHS_AT_ONCE - 1) yield
    const { widths, gaps } = measuredText(words, style, measure)
    const { leftInset = 0, rightInset = 0, fontSize, lineHeight, spaceBefore = 0, spaceAfter = 0 } = style
    const used = widths.reduce((sum, width, at) => sum + width + (gaps[at] ?? 0), 0)
    // Every line may lose the blank at its end.
    const lines = Math.ceil(used / Math.max(1, grid.colW - leftInset - rightInset + fontSize * 0.35))
    text += Math.max(1, lines) * fontSize * lineHeight + spaceBefore + spaceAfter
    gap = Math.max(gap, spaceBefore + spaceAfter)
  }
  return { text, gap }
}

/** Fewer pages are plainly too small, so that they need not be tried. */
function fewestPages({ text, gap }: { text: number; gap: number }, { grid, size }: Setting, firstPageTop: number): number {
  const first = grid.columns * (size.h - grid.margin - firstPageTop + gap)
  const further = grid.columns * (size.h - 2 * grid.margin + gap)
  return 1 + Math.max(0, Math.ceil((text - first) / Math.max(1, further)))
}

/** Frames that stand as they stood before keep their lines, and the flow need not set them again. */
function withKnownLines(pages: readonly DesignPage[], known: ReadonlyMap<string, FlowLine[]>): DesignPage[] {
  const dress = (element: DesignElement): DesignElement => {
    const flowLines = known.get(element.id)
    return flowLines ? ({ ...element, flowLines } as DesignElement) : element
  }
  return pages.map((page) => ({ ...page, elements: page.elements.map(dress) }))
}
const linesOf = (pages: readonly DesignPage[]): Map<string, FlowLine[]> =>
  new Map(
    pages.flatMap(({ elements }) =>
      elements.flatMap((element): [string, FlowLine[]][] =>
        isTextFrame(element) && element.flowLines ? [[element.id, element.flowLines]] : [],
      ),
    ),
  )
const isOverset = (pages: readonly DesignPage[]) =>
  pages.some(({ elements }) => elements.some((element) => isTextFrame(element) && element.overset === true))

/**
 * What stands in elements of its own is no part of the running text: pictures, and the first title with its subtitle. Their footnotes
 * are marked behind its first words.
 */
function runningText(content: DesignText): DesignText {
  const { blocks } = content
  const title = blocks.find(({ kind }) => kind === 'title')
  const subtitle = title && blocks.find(({ kind }) => kind === 'subtitle')
  let marks = [title, subtitle].flatMap((block) => (block && 'text' in block ? noteMarksIn(block.text, content) : [])).join('')
  const marked = (text: string) => {
    const whole = text + marks
    marks = ''
    return whole
  }
  const running = blocks.flatMap((block): DesignTextBlock[] => {
    if (block === title || block === subtitle || block.kind === 'image') return []
    if (block.kind === 'title') return [{ kind: 'heading', level: 1, text: marked(block.text) }]
    if (block.kind === 'subtitle' || block.kind === 'paragraph') return [{ ...block, kind: 'paragraph', text: marked(block.text) }]
    return [block]
  })
  return { blocks: marks ? [...running, { kind: 'paragraph', text: marks }] : running }
}

/** In small steps: whoever shows several looks side by side rests between them. */
export function* planDesign(input: DesignPlanInput): Generator<void, PlannedDesign> {
  const { content, size, brand = DEFAULT_BRAND_KIT, plan = { styleId: '' }, maxPages } = input
  const setting = settingOf(input)
  const { grid, measure, scale, style } = setting
  const { margin } = grid
  const margins: Sides = { top: margin, right: margin, bottom: margin, left: margin }
  const bare = withoutNoteMarks(content)
  const opener = makeOpener(bare, setting)
  const storyId = `story-${newId()}`
  const story = runningText(content)
  const body: DesignBody = {
    ...{ schemaVersion: 1, width: size.w, height: size.h, background: WHITE, elements: [], pages: [], activePage: 0 },
    ...{ category: size.category, brandApplied: true, pageNumberStart: 1, editingMasterId: null },
    masters: [makeMaster(bare, setting)],
    guides: { v: [], h: [] },
    layers: [{ ...BASE_LAYER }],
    margins,
    columns: { count: grid.columns, gutter: grid.gutter },
    ...(style.facing && { facing: true }),
    layoutStyleId: style.id,
    paragraphStyles: defaultParagraphStyles(scale, style),
    stories: { [storyId]: story },
  }
  const floats = planFloatingElements({ content: bare, style, plan, scale, grid })
  const layOut = (pages: DesignPage[]): DesignBody => reflowStories({ ...body, pages, elements: pages[0]?.elements ?? [] }, measure, brand)

  const height = yield* heightOf(storyParagraphs(body, story, grid.colW, brand), setting)
  let known: ReadonlyMap<string, FlowLine[]> = new Map()
  let pageCount = Math.min(maxPages, fewestPages(height, setting, opener.bottom))
  for (;;) {
    const flow = { grid, height: size.h, firstPageTop: opener.bottom, openerElements: opener.elements, floats, storyId }
    let pages = withKnownLines(buildFlowPages({ pageCount, ...flow }), known)
    let laid = body
    for (let filled = 0; filled < pageCount; ) {
      filled = Math.min(pageCount, filled + PAGES_AT_ONCE)
      yield
      laid = layOut(pages.slice(0, filled))
      pages = [...laid.pages, ...pages.slice(filled)]
    }
    const overset = isOverset(laid.pages)
    if (!overset || pageCount >= maxPages) return { body: laid, pages: pageCount, overset, words: designTextStats(content).words }
    known = linesOf(laid.pages)
    pageCount++
  }
}

export function buildDesignFromPlan(input: DesignPlanInput): PlannedDesign {
  const steps = planDesign(input)
  let step = steps.next()
  while (!step.done) step = steps.next()
  return step.value
}
