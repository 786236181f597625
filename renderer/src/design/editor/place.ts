// New things on a page: as large as the page asks for, in the colours and fonts of the brand.
import { hasPageToken, pageNumberOf } from '../../../../shared/design/pages.ts'
import { printedPixelsPerInch } from '../../../../shared/design/sizes.ts'
import { newFrame, PLACEHOLDER } from '../../../../shared/design/threads.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import { newId } from '../../../../shared/newId.ts'
import { elementText, hasWords } from '../../../../shared/slides/text.ts'
import type { Box, ImageElement, ShapeName, SlideElement } from '../../../../shared/slides/types.ts'
import { fnv1aHash } from '../../../../shared/textHash.ts'
import { pictureContent, placePicture, withPicture } from '../../elements/index.ts'
import type { DesignSession } from './session.ts'

type Placed = 'text' | 'line' | ShapeName

/** Shares of the width of the page. */
export const DESIGN_TOOL_SIZES: Readonly<Record<Placed, readonly [w: number, h: number]>> = {
  text: [0.8, 0.14],
  rect: [0.3, 0.3],
  roundRect: [0.3, 0.3],
  ellipse: [0.3, 0.3],
  triangle: [0.3, 0.3],
  line: [0.6, 0],
}
const STARTS: Readonly<Partial<Record<Placed, readonly [x: number, y: number]>>> = { text: [0.1, 0.1], line: [0.2, 0.5] }
const START = [0.3, 0.3] as const

export function toolSize(kind: Placed, width: number): { defaultW: number; defaultH: number } {
  const [w, h] = DESIGN_TOOL_SIZES[kind]
  return { defaultW: Math.round(width * w), defaultH: Math.round(width * h) }
}

/** So much of whatever is moved stays on its page; of something narrow half, or it could not stand at the edge. */
const SEEN = 40
/** How far they may go across: below the page beside this one nobody would find them again. */
export function wayInSight(boxes: readonly Box[], dx: number, page: { width: number; hasBefore: boolean; hasAfter: boolean }): number {
  let way = dx
  for (const { x, w } of boxes) {
    const seen = Math.min(SEEN, w / 2)
    if (page.hasAfter) way = Math.min(way, Math.max(0, page.width - seen - x))
    if (page.hasBefore) way = Math.max(way, Math.min(0, seen - x - w))
  }
  return way
}

const topOf = (elements: readonly SlideElement[]) => Math.max(0, ...elements.map(({ z }) => z || 0))

/** `ends`: of a line that was drawn. */
export function placeDesignElement(
  session: DesignSession,
  kind: string,
  drawn?: Box,
  ends?: { x: number; y: number; x2: number; y2: number },
): void {
  if (!Object.hasOwn(DESIGN_TOOL_SIZES, kind)) return
  const tool = kind as Placed
  const { kit, size } = session
  const { defaultW, defaultH } = toolSize(tool, size.w)
  const w = drawn ? Math.max(8, drawn.w) : defaultW
  const h = drawn ? Math.max(tool === 'line' ? 0 : 8, drawn.h) : defaultH
  const [left, top] = STARTS[tool] ?? START
  const within = (value: number, length: number, limit: number) => Math.max(0, Math.min(Math.round(value), Math.round(limit - length)))
  // What is drawn over the edge is meant to bleed.
  const box = {
    x: drawn ? Math.round(drawn.x) : within(size.w * left, w, size.w),
    y: drawn ? Math.round(drawn.y) : within(size.h * top, h, size.h),
    w: Math.round(w),
    h: Math.round(h),
  }
  const common = { id: newId(), ...box, z: topOf(session.elements) + 1 }
  const { linking } = session.state
  const add = (element: SlideElement) => session.changeElements((elements) => [...elements, element], { selected: new Set([element.id]) })
  if (tool === 'text' && linking) {
    const order = 1 + Math.max(0, ...session.design.pages.flatMap(({ elements }) => elements.map(orderOf)))
    add(newFrame(box, linking, order, common.z) as SlideElement)
    session.store.setState({ linking: null, notice: null })
  } else if (tool === 'text') {
    const run = { text: PLACEHOLDER, fontSize: textSize(size.w, box.h), color: '#1c1917' }
    add({ ...common, type: 'text', fontFamily: kit.fontBody, lineHeight: TEXT_LINE, paragraphs: [{ runs: [run] }] })
  } else if (tool === 'line') {
    const line = ends ?? { x: box.x, y: box.y, x2: box.x + box.w, y2: box.y + (drawn?.h ?? 0) }
    const lengths = { w: Math.abs(line.x2 - line.x), h: Math.abs(line.y2 - line.y) }
    const strokeWidth = Math.max(2, Math.round(size.w * 0.004))
    add({ ...common, type: 'line', ...roundAll(line), ...lengths, stroke: kit.colorPrimary, strokeWidth })
  } else add({ ...common, type: 'shape', shape: tool, fill: { type: 'solid', color: kit.colorPrimary } })
  session.endTool()
}

const orderOf = (element: DesignElement) => ('storyOrder' in element ? (element.storyOrder ?? 0) : 0)
const roundAll = (ends: { x: number; y: number; x2: number; y2: number }) => ({
  x: Math.round(ends.x),
  y: Math.round(ends.y),
  x2: Math.round(ends.x2),
  y2: Math.round(ends.y2),
})

/** Of words on a page: without it their lines are as high as those of a slide. */
export const TEXT_LINE = 1.35
/** A twentieth of the page, and never more than the frame that was drawn has room for. */
const textSize = (width: number, height: number) => Math.max(8, Math.min(Math.round(width * 0.05), Math.floor(height / TEXT_LINE)))

const NUMBER_FRAME = { w: 120, h: 28 }

export function insertPageNumberFrame(session: DesignSession): void {
  const { design, size, kit } = session
  const isMaster = design.editingMasterId !== null
  const { w, h } = NUMBER_FRAME
  const bottom = design.margins?.bottom ?? Math.round(size.h * 0.06)
  const text = isMaster ? '{#}' : String(pageNumberOf(design, design.activePage))
  const there = session.elements.find((one) => hasWords(one) && elementText(one).trim() === text && one.w === w && one.h === h)
  if (there) {
    session.select([there.id])
    session.tell('The page number is here already.')
    return
  }
  // Nearer to the edge it may be trimmed off.
  const lowest = size.h - h - printedPixelsPerInch(design) / 8
  const element: SlideElement = {
    id: newId(),
    type: 'text',
    x: Math.round(size.w / 2 - w / 2),
    // Inside the margin it would stand among the text of the page.
    y: Math.round(Math.min(lowest, size.h - bottom + Math.max(0, bottom - h) / 2)),
    w,
    h,
    z: topOf(session.elements) + 1,
    fontFamily: kit.fontBody,
    lineHeight: TEXT_LINE,
    paragraphs: [{ align: 'center', runs: [{ text, fontSize: 14, color: '#57534e' }] }],
  }
  session.changeElements((elements) => [...elements, element], { selected: new Set([element.id]) })
  if (!hasPageToken(text)) session.tell('Placed on this page only. Put it on a master page to number every page automatically.')
}

export async function placeLogo(session: DesignSession): Promise<void> {
  const { logoUrl } = session.kit
  if (logoUrl) await placePicture(session, logoUrl, LOGO, undefined, { logo: fnv1aHash(logoUrl) })
  else session.openDialog('brand')
}

const LOGO = 'Logo'
/** Those that were placed before they were marked are known by their description. */
const isLogo = (element: SlideElement): element is ImageElement =>
  element.type === 'image' && (element.logo !== undefined || element.alt === LOGO)

/** The logo of the brand kit, wherever the design has one: in the frame of the old one. */
export async function refreshLogo(session: DesignSession): Promise<void> {
  const { logoUrl } = session.kit
  if (!logoUrl) return
  const logo = fnv1aHash(logoUrl)
  const isOld = (element: SlideElement): element is ImageElement => isLogo(element) && element.logo !== logo
  if (!session.all.some(isOld)) return
  const content = await pictureContent(logoUrl, LOGO)
  session.changeAll((element) => (isOld(element) ? { ...withPicture(element, content, true), logo } : element))
}
