// Puts new elements on the open slide, in front of what stands there, and selects them.
import { newId } from '../../../shared/newId.ts'
import { besides, boundsOf, copyElements, type Ends, topZ } from '../../../shared/slides/arrange.ts'
import { freePlace } from '../../../shared/slides/freePlace.ts'
import { PICTURE_HINT } from '../../../shared/slides/starters.ts'
import { elementText } from '../../../shared/slides/text.ts'
import { type Box, type ImageElement, SHAPES, type ShapeName, type SlideElement } from '../../../shared/slides/types.ts'
import { fitEmbedSize } from '../editorKit/index.ts'
import { pageAddress } from '../lib/link/pageAddress.ts'
import { storePictureSource } from '../lib/pastePayload/storePictures.ts'
import { pickPicture } from '../lib/services/pickPicture.ts'
import { isWritingOn } from '../lib/writingOn.ts'
import type { ElementHost } from './host.ts'
import { CELL_HINT, DRAWN_HINT } from './words/hints.ts'

export type ElementTool = 'text' | 'line' | ShapeName

export const SAMPLE_CHART_TITLE = 'Chart (sample data — link a sheet)'

/** What a click with a tool draws. */
export const DEFAULT_SIZES: Readonly<Record<ElementTool, { defaultW: number; defaultH: number }>> = {
  text: { defaultW: 400, defaultH: 60 },
  rect: { defaultW: 200, defaultH: 120 },
  roundRect: { defaultW: 200, defaultH: 120 },
  ellipse: { defaultW: 160, defaultH: 160 },
  triangle: { defaultW: 160, defaultH: 140 },
  line: { defaultW: 200, defaultH: 0 },
}

interface Point {
  x: number
  y: number
}
const sizeOf = (host: ElementHost) => host.size
/** Around the given place, wholly on the slide when it fits there. */
export function placed(host: ElementHost, { w, h }: { w: number; h: number }, at?: Point): Box {
  const size = sizeOf(host)
  if (!at) return { x: Math.round((size.w - w) / 2), y: Math.round((size.h - h) / 2), w, h }
  const within = (value: number, limit: number) => Math.max(0, Math.min(Math.round(value), Math.round(limit)))
  return { x: within(at.x - w / 2, size.w - w), y: within(at.y - h / 2, size.h - h), w, h }
}
/** Without a given place, where it covers none of the words, if there is room for all of it. */
export function placedFree(host: ElementHost, size: { w: number; h: number }, at?: Point, pageId = host.pageId): Box {
  const free = at || pageId !== host.pageId ? null : freePlace(host.size, host.elements, size)
  return free && free.h === size.h ? free : placed(host, size, at)
}

type New<E> = E extends SlideElement ? Omit<E, 'id' | 'z'> : never

/** What comes late, as a large picture does, is not chosen while somebody writes on the page: it would end their writing. */
export const chosenWhenFree = (ids: readonly string[]) => (isWritingOn() ? {} : { selected: new Set(ids) })

export function addElement(host: ElementHost, element: New<SlideElement>, pageId = host.pageId): string | null {
  const id = newId()
  const isAdded = host.changeElements((elements) => [...elements, { ...element, id, z: topZ(elements) } as SlideElement], {
    pageId,
    ...(pageId === host.pageId && chosenWhenFree([id])),
  })
  return isAdded ? id : null
}

const isShape = (kind: string): kind is ShapeName => SHAPES.some((shape) => shape === kind)

export function placeElement(host: ElementHost, kind: string, drawn: Box, ends?: Ends): void {
  const isLine = kind === 'line'
  if (!isLine && kind !== 'text' && !isShape(kind)) return
  const { theme } = host
  const size = sizeOf(host)
  const w = Math.max(Math.round(drawn.w), isLine ? 8 : 16)
  const h = isLine ? Math.round(drawn.h) : Math.max(Math.round(drawn.h), 16)
  const within = (value: number, limit: number) => Math.max(0, Math.min(Math.round(value), Math.round(limit)))
  const box = { x: within(drawn.x, size.w - w), y: within(drawn.y, size.h - (isLine ? 0 : h)), w, h }
  if (isLine) {
    const { x, y, x2, y2 } = ends ?? { ...box, x2: box.x + w, y2: box.y + h }
    const place = { x: within(x, size.w), y: within(y, size.h), x2: within(x2, size.w), y2: within(y2, size.h) }
    const lengths = { w: Math.abs(place.x2 - place.x), h: Math.abs(place.y2 - place.y) }
    addElement(host, { type: 'line', ...place, ...lengths, stroke: theme.accent, strokeWidth: 4, arrowEnd: true })
  } else if (kind === 'text') {
    const run = { text: DRAWN_HINT, fontSize: theme.bodyStyle.fontSize, color: theme.textColor }
    addElement(host, { type: 'text', ...box, fontFamily: theme.fontBody, vAlign: 'top', paragraphs: [{ runs: [run], align: 'left' }] })
  } else if (isShape(kind)) {
    addElement(host, { type: 'shape', shape: kind, ...box, fill: { type: 'solid', color: theme.accent } })
  }
  host.endTool()
}

/** From a menu, where nothing says how large it is to be. */
export function insertDrawn(host: ElementHost, kind: ElementTool): void {
  const { defaultW: w, defaultH: h } = DEFAULT_SIZES[kind]
  placeElement(host, kind, placed(host, { w, h }))
  // Its words are typed next, also by whoever came from the list of slides.
  host.focus()
}

export function measurePicture(src: string): Promise<{ width: number; height: number }> {
  return new Promise((done) => {
    const image = new Image()
    const answer = () =>
      done(
        image.naturalWidth && image.naturalHeight
          ? { width: image.naturalWidth, height: image.naturalHeight }
          : { width: 600, height: 360 },
      )
    image.onload = answer
    image.onerror = answer
    image.src = pageAddress(src)
  })
}

/** `more`: what else is to be known of it. `pageId`: where it goes, when another page may be open by now. */
export async function placePicture(
  host: ElementHost,
  dataUrl: string,
  alt = '',
  at?: Point,
  more: Partial<Pick<ImageElement, 'logo'>> = {},
  // Reading it takes a while, in which another slide may be opened.
  pageId = host.pageId,
): Promise<void> {
  const [{ width, height }, stored] = await Promise.all([measurePicture(dataUrl), storePictureSource(dataUrl, alt)])
  const held = at || pageId !== host.pageId ? null : pictureRoom(host.elements)
  const scale = held
    ? Math.min(held.box.w / width, held.box.h / height)
    : Math.min(Math.min(720, 0.9 * host.size.w) / width, Math.min(480, 0.9 * host.size.h) / height, 1)
  const size = { w: Math.max(80, Math.round(width * scale)), h: Math.max(60, Math.round(height * scale)) }
  const middle = held && { x: held.box.x + held.box.w / 2, y: held.box.y + held.box.h / 2 }
  const box = placedFree(host, size, at ?? middle ?? undefined, pageId)
  const picture: New<SlideElement> = {
    type: 'image',
    // Without a place in the file store the picture travels inside the deck.
    src: stored ?? dataUrl,
    ...(alt && { alt }),
    fit: 'cover',
    lockAspect: true,
    naturalW: width,
    naturalH: height,
    ...more,
    ...box,
  }
  if (!held) return void addElement(host, picture, pageId)
  const id = newId()
  host.changeElements(
    (elements) => [...elements.filter((one) => !held.ids.has(one.id)), { ...picture, id, z: topZ(elements) } as SlideElement],
    chosenWhenFree([id]),
  )
}

/** The box that a slide keeps free for a picture, with the hint on it. */
function pictureRoom(elements: readonly SlideElement[]): { box: Box; ids: ReadonlySet<string> } | null {
  const hint = elements.find((element) => element.type === 'text' && elementText(element) === PICTURE_HINT)
  if (!hint) return null
  const { x, y, w, h } = hint
  const behind = elements.filter((one) => one.type === 'shape' && one.x === x && one.y === y && one.w === w && one.h === h)
  return { box: { x, y, w, h }, ids: new Set([hint, ...behind].map(({ id }) => id)) }
}

export async function insertImage(host: ElementHost): Promise<void> {
  const picked = await pickPicture()
  if (picked) {
    const { pageId } = host
    // Stored here, so that it keeps the name of its file.
    const stored = await storePictureSource(picked.dataUrl, picked.name)
    await placePicture(host, stored ?? picked.dataUrl, '', undefined, {}, pageId)
  }
  host.focus()
}

export const insertTable = (host: ElementHost, cells?: string[][], at?: Point): void => {
  const given = cells?.length ? cells : [[CELL_HINT, 'Column 2', 'Column 3'], ...Array.from({ length: 3 }, () => ['', '', ''])]
  const width = Math.max(1, ...given.map((row) => row.length))
  const rows = given.map((row) => Array.from({ length: width }, (_, at) => row[at] ?? ''))
  const size = { w: Math.min(1120, host.room.w, Math.max(400, width * 200)), h: Math.min(560, host.room.h, rows.length * 48) }
  addElement(host, { type: 'table', ...placedFree(host, size, at), cells: rows, headerRow: true, fontSize: 20 })
  host.focus()
}

export const insertChart = (host: ElementHost): void => {
  const data = { categories: ['Q1', 'Q2', 'Q3', 'Q4'], series: [{ name: 'Series 1', values: [4, 7, 5, 9] }] }
  const chart = { type: 'bar' as const, title: SAMPLE_CHART_TITLE, data }
  const size = { w: Math.min(640, host.room.w), h: Math.min(380, host.room.h) }
  addElement(host, { type: 'chart', ...(freePlace(host.size, host.elements, size) ?? placed(host, size)), chart })
  host.focus()
}

export async function placeWidget(host: ElementHost, widgetId: string, at?: Point): Promise<void> {
  const pageId = host.pageId
  const size = await fitEmbedSize(widgetId, { w: 480, h: 320, maxH: 560 })
  addElement(host, { type: 'widget', widgetId, ...placedFree(host, size, at, pageId) }, pageId)
}

export function addCopies(host: ElementHost, source: readonly SlideElement[]): boolean {
  // A copy from a larger page would lie beside this one.
  const by = besides(boundsOf(source) ?? { x: 0, y: 0, w: 0, h: 0 }, sizeOf(host))
  const made = copyElements(source, host.elements, by)
  if (!made.length) return false
  return host.changeElements((elements) => [...elements, ...made], { selected: new Set(made.map(({ id }) => id)) })
}
