// Puts new elements on the open slide, in front of what stands there, and selects them.
import { newId } from '../../../../shared/newId.ts'
import { boundsOf, copyElements, type Ends, topZ } from '../../../../shared/slides/arrange.ts'
import { type Box, SHAPES, type ShapeName, SLIDE_H, SLIDE_W, type SlideElement } from '../../../../shared/slides/types.ts'
import { fitEmbedSize } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { storePictureSource } from '../../lib/pastePayload/storePictures.ts'
import type { SlidesSession, Tool } from './session.ts'

export const SAMPLE_CHART_TITLE = 'Chart (sample data — link a sheet)'

/** What a click with a tool draws. */
export const DEFAULT_SIZES: Readonly<Record<Exclude<Tool, 'select'>, { defaultW: number; defaultH: number }>> = {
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
const sizeOf = (session: SlidesSession) => session.state.deck.size ?? { w: SLIDE_W, h: SLIDE_H }
/** Around the given place, wholly on the slide when it fits there. */
export function placed(session: SlidesSession, { w, h }: { w: number; h: number }, at?: Point): Box {
  const size = sizeOf(session)
  if (!at) return { x: Math.round((size.w - w) / 2), y: Math.round((size.h - h) / 2), w, h }
  const within = (value: number, limit: number) => Math.max(0, Math.min(Math.round(value), Math.round(limit)))
  return { x: within(at.x - w / 2, size.w - w), y: within(at.y - h / 2, size.h - h), w, h }
}

type New<E> = E extends SlideElement ? Omit<E, 'id' | 'z'> : never

export function addElement(session: SlidesSession, element: New<SlideElement>, slideId = session.slide?.id): string | null {
  const id = newId()
  const isAdded = session.changeElements((elements) => [...elements, { ...element, id, z: topZ(elements) } as SlideElement], {
    slideId,
    ...(slideId === session.slide?.id && { selected: new Set([id]) }),
  })
  return isAdded ? id : null
}

const isShape = (kind: string): kind is ShapeName => SHAPES.some((shape) => shape === kind)

export function placeElement(session: SlidesSession, kind: string, drawn: Box, ends?: Ends): void {
  const isLine = kind === 'line'
  if (!isLine && kind !== 'text' && !isShape(kind)) return
  const { theme } = session
  const size = sizeOf(session)
  const w = Math.max(Math.round(drawn.w), isLine ? 8 : 16)
  const h = isLine ? Math.round(drawn.h) : Math.max(Math.round(drawn.h), 16)
  const within = (value: number, limit: number) => Math.max(0, Math.min(Math.round(value), Math.round(limit)))
  const box = { x: within(drawn.x, size.w - w), y: within(drawn.y, size.h - (isLine ? 0 : h)), w, h }
  if (isLine) {
    const { x, y, x2, y2 } = ends ?? { ...box, x2: box.x + w, y2: box.y + h }
    const place = { x: within(x, size.w), y: within(y, size.h), x2: within(x2, size.w), y2: within(y2, size.h) }
    const lengths = { w: Math.abs(place.x2 - place.x), h: Math.abs(place.y2 - place.y) }
    addElement(session, { type: 'line', ...place, ...lengths, stroke: theme.accent, strokeWidth: 4, arrowEnd: true })
  } else if (kind === 'text') {
    const run = { text: 'Text', fontSize: theme.bodyStyle.fontSize, color: theme.textColor }
    addElement(session, { type: 'text', ...box, fontFamily: theme.fontBody, vAlign: 'top', paragraphs: [{ runs: [run], align: 'left' }] })
  } else if (isShape(kind)) {
    addElement(session, { type: 'shape', shape: kind, ...box, fill: { type: 'solid', color: theme.accent } })
  }
  session.store.setState({ tool: 'select' })
}

/** From a menu, where nothing says how large it is to be. */
export function insertDrawn(session: SlidesSession, kind: Exclude<Tool, 'select'>): void {
  const { defaultW: w, defaultH: h } = DEFAULT_SIZES[kind]
  placeElement(session, kind, placed(session, { w, h }))
}

function measure(src: string): Promise<{ width: number; height: number }> {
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
    image.src = src
  })
}

export async function placePicture(session: SlidesSession, dataUrl: string, alt = '', at?: Point): Promise<void> {
  // Reading it takes a while, in which another slide may be opened.
  const slideId = session.slide?.id
  const [{ width, height }, stored] = await Promise.all([measure(dataUrl), storePictureSource(dataUrl, alt)])
  const scale = Math.min(720 / width, 480 / height, 1)
  const box = placed(session, { w: Math.max(80, Math.round(width * scale)), h: Math.max(60, Math.round(height * scale)) }, at)
  const picture: New<SlideElement> = {
    type: 'image',
    // Without a place in the file store the picture travels inside the deck.
    src: stored ?? dataUrl,
    ...(alt && { alt }),
    fit: 'cover',
    lockAspect: true,
    naturalW: width,
    naturalH: height,
    ...box,
  }
  addElement(session, picture, slideId)
}

export async function insertImage(session: SlidesSession): Promise<void> {
  const picked = await api.office.pickImage().catch(() => null)
  if (picked?.ok) await placePicture(session, picked.dataUrl)
  session.focus()
}

export const insertTable = (session: SlidesSession, cells?: string[][], at?: Point): void => {
  const given = cells?.length ? cells : [['Column 1', 'Column 2', 'Column 3'], ...Array.from({ length: 3 }, () => ['', '', ''])]
  const width = Math.max(1, ...given.map((row) => row.length))
  const rows = given.map((row) => Array.from({ length: width }, (_, at) => row[at] ?? ''))
  const size = { w: Math.min(1120, Math.max(400, width * 200)), h: Math.min(560, rows.length * 48) }
  addElement(session, { type: 'table', ...placed(session, size, at), cells: rows, headerRow: true, fontSize: 20 })
}

export const insertChart = (session: SlidesSession): void => {
  const data = { categories: ['Q1', 'Q2', 'Q3', 'Q4'], series: [{ name: 'Series 1', values: [4, 7, 5, 9] }] }
  const chart = { type: 'bar' as const, title: SAMPLE_CHART_TITLE, data }
  addElement(session, { type: 'chart', ...placed(session, { w: 640, h: 380 }), chart })
}

export async function placeWidget(session: SlidesSession, widgetId: string, at?: Point): Promise<void> {
  const slideId = session.slide?.id
  const size = await fitEmbedSize(widgetId, { w: 480, h: 320, maxH: 560 })
  addElement(session, { type: 'widget', widgetId, ...placed(session, size, at) }, slideId)
}

export function addCopies(session: SlidesSession, source: readonly SlideElement[]): boolean {
  const { w, h } = sizeOf(session)
  const { x, y, ...own } = boundsOf(source) ?? { x: 0, y: 0, w: 0, h: 0 }
  const by = { x: x + own.w + 20 <= w ? 20 : -20, y: y + own.h + 20 <= h ? 20 : -20 }
  const made = copyElements(source, session.slide?.elements ?? [], by)
  if (!made.length) return false
  return session.changeElements((elements) => [...elements, ...made], { selected: new Set(made.map(({ id }) => id)) })
}
