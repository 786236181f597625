// Dragging, sizing and catching elements with the pointer. While a gesture runs only styles change; the host hears of it at its end.
import type { RefObject } from 'react'
import { boxOf, type Ends, endsOf, resizeElement } from '../../../../shared/slides/arrange.ts'
import type { Box, LineElement, SlideElement } from '../../../../shared/slides/types.ts'
import type { Handle, Point, SlideCanvasProps } from './canvasProps.ts'
import { SNAP_DISTANCE, snapBox, snapLinesOf, snapTo } from './snap.ts'

export type ToLogical = (at: { clientX: number; clientY: number }) => Point

interface Gesture {
  toLogical: ToLogical
  /** Lengths of the slide for one pixel of the screen. */
  perPixel: () => number
  latest: RefObject<SlideCanvasProps>
  surface: RefObject<HTMLDivElement | null>
  logicalW: number
  logicalH: number
  lockedIds: ReadonlySet<string>
  setGuides: (guides: { x: number | null; y: number | null }) => void
}

/** `end` hears false when the gesture was broken off, as by Escape. */
export function follow(press: PointerEvent, move: (event: PointerEvent) => void, end: (isDone: boolean, event: PointerEvent) => void) {
  const stop = () => {
    removeEventListener('pointermove', onMove)
    removeEventListener('pointerup', over)
    removeEventListener('pointercancel', over)
    removeEventListener('keydown', onKey, true)
  }
  const over = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return
    stop()
    end(event.type === 'pointerup', event)
  }
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    stop()
    end(false, press)
  }
  const onMove = (event: PointerEvent) => event.pointerId === press.pointerId && move(event)
  addEventListener('pointermove', onMove)
  addEventListener('pointerup', over)
  addEventListener('pointercancel', over)
  addEventListener('keydown', onKey, true)
}

interface Size {
  w: number
  h: number
}
/** What a click places: words begin there, as far as the page has room for them; anything else has its middle there. */
export function clickedBox(kind: string, { x, y }: Point, { w, h }: Size, page: Size): Box {
  if (kind !== 'text') return { x: x - w / 2, y: y - h / 2, w, h }
  return { x: Math.max(0, Math.min(x, page.w - w)), y: Math.max(0, Math.min(y, page.h - h)), w, h }
}

/** Pixels before a press becomes a drag. */
const START = 3

const frameOf = (surface: HTMLElement | null, id: string) => surface?.querySelector<HTMLElement>(`[data-element-id="${CSS.escape(id)}"]`)

export function startDrag(press: PointerEvent, id: string, gesture: Gesture): void {
  const { toLogical, perPixel, latest, surface, logicalW, logicalH, setGuides, lockedIds } = gesture
  const start = toLogical(press)
  const reach = SNAP_DISTANCE * perPixel()
  let offset: Point | null = null
  let prepared: { own: SlideElement; box: Box; ids: string[]; frames: HTMLElement[]; lines: ReturnType<typeof snapLinesOf> } | null = null

  const prepare = () => {
    const { slide, selectedIds, extraSnap } = latest.current
    const own = slide.elements.find((element) => element.id === id)
    if (!own) return null
    const chosen = selectedIds.has(id) ? [...selectedIds].filter((one) => !lockedIds.has(one)) : [id]
    const moving = new Set(chosen)
    const others = slide.elements.filter((element) => !moving.has(element.id))
    const handles = surface.current?.querySelector<HTMLElement>('[data-handles]')
    const frames = chosen.flatMap((one) => frameOf(surface.current, one) ?? [])
    return {
      own,
      box: boxOf(own),
      ids: chosen,
      frames: handles ? [...frames, handles] : frames,
      lines: snapLinesOf(others.map(boxOf), { w: logicalW, h: logicalH }, extraSnap),
    }
  }
  const show = (by: Point | null) => {
    for (const frame of prepared?.frames ?? []) frame.style.translate = by ? `${by.x}px ${by.y}px` : ''
  }
  follow(
    press,
    (event) => {
      if (!prepared) {
        if (Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < START) return
        prepared = prepare()
        if (!prepared) return
      }
      const at = toLogical(event)
      const { box, lines } = prepared
      const { outside = 0 } = latest.current
      const within = (value: number, size: number, limit: number) =>
        Math.min(Math.max(value, Math.min(0, limit - size) - outside), Math.max(0, limit - size) + outside)
      const wanted = {
        ...box,
        x: within(box.x + at.x - start.x, box.w, logicalW),
        y: within(box.y + at.y - start.y, box.h, logicalH),
      }
      const snapped = event.altKey ? { ...wanted, guideX: null, guideY: null } : snapBox(wanted, lines, reach)
      offset = { x: snapped.x - box.x, y: snapped.y - box.y }
      show(offset)
      setGuides({ x: snapped.guideX, y: snapped.guideY })
    },
    (isDone) => {
      setGuides({ x: null, y: null })
      const { onMoveMany, onUpdateElement, onSelect, selectedIds } = latest.current
      // A click on one of several means that one; only a drag takes them all along.
      if (isDone && !prepared && selectedIds.size > 1) onSelect(id, false)
      if (isDone && prepared && offset && (offset.x || offset.y)) {
        const { own, ids } = prepared
        if (ids.length > 1) onMoveMany(ids, offset.x, offset.y)
        else onUpdateElement(id, { x: Math.round(own.x + offset.x), y: Math.round(own.y + offset.y) })
      }
      // The new place is drawn before the shift goes, or the element would jump back for a moment.
      requestAnimationFrame(() => show(null))
    },
  )
}

const SMALLEST = 8

function sizedBox({ x, y, w, h }: Box, handle: Handle, dx: number, dy: number, aspect: number | null): Box {
  const [left, right] = [handle.includes('w'), handle.includes('e')]
  const [top, bottom] = [handle.startsWith('n'), handle.startsWith('s')]
  let width = Math.max(SMALLEST, w + (right ? dx : left ? -dx : 0))
  let height = Math.max(h ? SMALLEST : 0, h + (bottom ? dy : top ? -dy : 0))
  if (aspect) {
    if (left || right) height = width * aspect
    else width = height / aspect
  }
  return { x: left ? x + w - width : x, y: top ? y + h - height : y, w: width, h: height }
}

/** A turned element turns around its new middle, so that has to move for the opposite side to stay where it is. */
function turnedWith(element: SlideElement, { x, y, w, h }: Box): Box {
  const angle = ((element.rotation ?? 0) * Math.PI) / 180
  const [dx, dy] = [x + w / 2 - element.x - element.w / 2, y + h / 2 - element.y - element.h / 2]
  const middle = { x: dx * Math.cos(angle) - dy * Math.sin(angle), y: dx * Math.sin(angle) + dy * Math.cos(angle) }
  return { x: x + middle.x - dx, y: y + middle.y - dy, w, h }
}

export function startResize(press: PointerEvent, element: SlideElement, handle: Handle, gesture: Gesture): void {
  const { toLogical, latest, surface } = gesture
  press.preventDefault()
  const start = toLogical(press)
  const frame = frameOf(surface.current, element.id)
  const handles = surface.current?.querySelector<HTMLElement>('[data-handles]')
  const before = new Map([frame, handles].flatMap((one) => (one ? [[one, one.style.cssText] as const] : [])))
  let next: Box | null = null
  follow(
    press,
    (event) => {
      const at = toLogical(event)
      const keepsShape = event.shiftKey || (element.type === 'image' && element.lockAspect)
      const angle = (-(element.rotation ?? 0) * Math.PI) / 180
      const [dx, dy] = [at.x - start.x, at.y - start.y]
      const turned = { x: dx * Math.cos(angle) - dy * Math.sin(angle), y: dx * Math.sin(angle) + dy * Math.cos(angle) }
      const sized = sizedBox(element, handle, turned.x, turned.y, keepsShape && element.w ? element.h / element.w : null)
      next = turnedWith(element, sized)
      for (const one of before.keys()) {
        Object.assign(one.style, { left: `${next.x}px`, top: `${next.y}px`, width: `${next.w}px`, height: `${next.h}px` })
      }
      const inner = frame?.querySelector<HTMLElement>('[data-element-type]')
      if (inner) Object.assign(inner.style, { width: `${next.w}px`, height: `${next.h}px` })
    },
    (isDone) => {
      const inner = frame?.querySelector<HTMLElement>('[data-element-type]')
      // React compares with what it drew last, so everything goes back to that first.
      for (const [one, css] of before) one.style.cssText = css
      if (inner) Object.assign(inner.style, { width: `${element.w}px`, height: `${element.h}px` })
      if (!isDone || !next) return
      latest.current.onUpdateElement(element.id, boxOf(resizeElement(element, next)))
    },
  )
}

/** The end of a line goes its own way; with Shift in steps of an eighth of a turn. */
export function startLineEnd(press: PointerEvent, line: LineElement, end: 'start' | 'end', gesture: Gesture): void {
  const { toLogical, perPixel, latest, surface, setGuides, logicalW, logicalH } = gesture
  press.preventDefault()
  const ends = endsOf(line)
  const fixed = end === 'start' ? { x: ends.x2, y: ends.y2 } : { x: ends.x, y: ends.y }
  const { slide, extraSnap } = latest.current
  const others = slide.elements.filter(({ id }) => id !== line.id).map(boxOf)
  const around = snapLinesOf(others, { w: logicalW, h: logicalH }, extraSnap)
  // Its other end is the first to line up with: that is how a line comes out straight.
  const lines = { x: [fixed.x, ...around.x], y: [fixed.y, ...around.y] }
  const reach = SNAP_DISTANCE * perPixel()
  const drawn = frameOf(surface.current, line.id)?.querySelector('[data-element-type] line')
  const handle = surface.current?.querySelector<HTMLElement>(`[data-handle="${end}"]`)
  const [place, names] = [handle?.style.cssText ?? '', end === 'start' ? (['x1', 'y1'] as const) : (['x2', 'y2'] as const)]
  const old = names.map((name) => drawn?.getAttribute(name) ?? '0')
  const put = (values: readonly string[]) => {
    for (const [index, name] of names.entries()) drawn?.setAttribute(name, values[index] ?? '0')
  }
  let next: Ends | null = null
  follow(
    press,
    (event) => {
      let at = toLogical(event)
      if (event.shiftKey) {
        const step = Math.PI / 4
        const angle = Math.round(Math.atan2(at.y - fixed.y, at.x - fixed.x) / step) * step
        const length = Math.hypot(at.x - fixed.x, at.y - fixed.y)
        at = { x: fixed.x + Math.cos(angle) * length, y: fixed.y + Math.sin(angle) * length }
      } else if (!event.altKey) {
        const [across, down] = [snapTo([at.x], lines.x, reach), snapTo([at.y], lines.y, reach)]
        at = { x: at.x + (across?.by ?? 0), y: at.y + (down?.by ?? 0) }
        setGuides({ x: across?.line ?? null, y: down?.line ?? null })
      }
      next = end === 'start' ? { ...ends, x: at.x, y: at.y } : { ...ends, x2: at.x, y2: at.y }
      put([String(at.x - line.x), String(at.y - line.y)])
      if (handle) Object.assign(handle.style, { left: `${at.x}px`, top: `${at.y}px` })
    },
    (isDone) => {
      setGuides({ x: null, y: null })
      put(old)
      if (handle) handle.style.cssText = place
      if (isDone && next) latest.current.onMoveLine?.(line.id, next)
    },
  )
}

/** A rectangle from the press to the pointer. */
export function startMarquee(
  press: PointerEvent,
  toLogical: ToLogical,
  show: (box: Box | null) => void,
  done: (box: Box, start: Point, end: Point) => void,
): void {
  const start = toLogical(press)
  const boxTo = (event: PointerEvent): Box => {
    const at = toLogical(event)
    return { x: Math.min(start.x, at.x), y: Math.min(start.y, at.y), w: Math.abs(at.x - start.x), h: Math.abs(at.y - start.y) }
  }
  follow(
    press,
    (event) => show(boxTo(event)),
    (isDone, event) => {
      show(null)
      if (isDone) done(boxTo(event), start, toLogical(event))
    },
  )
}
