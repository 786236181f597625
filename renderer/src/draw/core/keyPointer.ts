// The pointer of whoever draws by keys alone: Enter shows it, the arrow keys move it, Enter presses and lets go, Escape puts it away.
import type { DrawBox, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { DrawKeyEvent } from '../keys/keyCombo.ts'
import { type DrawPointerEvent, type DrawTool, drawToolById } from '../tools/registry.ts'
import type { DrawEditor } from './editor.ts'
import type { DrawStudioState } from './state.ts'

/** What the mouse is for the studio, the keys can be too. */
interface PointedEditor extends DrawEditor {
  pointerDown(event: DrawPointerEvent): void
  pointerMove(event: DrawPointerEvent): void
  pointerUp(event: DrawPointerEvent): void
  doubleClick(event?: DrawPointerEvent): void
}

const STEP_PIXELS = 5
/** In `toolState`. */
const LINE = 'key line'
const FAR = 10
const ARROWS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}
const HOW = 'Arrow keys move the point, far with Shift, finely with Ctrl. Enter presses and lets go, Escape ends.'
const HELD = 'Arrow keys pull, Enter lets go, Escape takes it back.'
const HELD_ANCHOR = 'Arrow keys bend the line here, Enter sets the point.'
const HELD_LINE = 'Enter draws a line to the point, and twice on one place lets go. Escape takes it back.'
const IN_PATH = 'Enter sets the next point, and on the first one closes the path. Escape ends it.'

/** Others put what they make into the middle, or ask for figures. */
const isMovedByKeys = (tool: DrawTool | undefined): boolean =>
  !!tool?.onPointerDown && !tool.onPlace && !tool.onOptions && tool.id !== 'hand'

/** What Enter does with a tool that was chosen by its key, for a hand that is not at the mouse. */
export function keyHint(tool: DrawTool): string | null {
  if (tool.onPlace) return `${tool.label}: Enter puts one in the middle.`
  return isMovedByKeys(tool) ? `${tool.label}: Enter begins to draw with the keys.` : null
}

export const showsKeyPointer = ({ keyPointer, tool }: { keyPointer: boolean; tool: string }): boolean =>
  keyPointer && isMovedByKeys(drawToolById(tool))

const middleOf = ({ x, y, w, h }: DrawBox): DrawPoint => ({ x: Math.round(x + w / 2), y: Math.round(y + h / 2) })
const isWithin = ({ x, y }: DrawPoint, box: DrawBox) => x >= box.x && y >= box.y && x <= box.x + box.w && y <= box.y + box.h

function eventAt(studio: PointedEditor, p: DrawPoint, detail = 1): DrawPointerEvent {
  const { zoom } = studio.get()
  const held = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false }
  return { p, clientX: p.x * zoom, clientY: p.y * zoom, button: 0, pressure: 0, detail, ...held }
}

function show(studio: PointedEditor): void {
  const { cursorPt, doc } = studio.get()
  const seen = studio.viewport.visibleRect()
  const board = activeArtboard(doc)
  const middle = middleOf(board)
  const start = cursorPt && (!seen || isWithin(cursorPt, seen)) ? cursorPt : !seen || isWithin(middle, seen) ? middle : middleOf(seen)
  studio.set({ keyPointer: true, cursorPt: { x: Math.round(start.x), y: Math.round(start.y) }, status: HOW })
}

/** What the keys do now, unless the tool has said something itself. */
function tellNext(studio: PointedEditor, before: string | null): void {
  const state = studio.get()
  const { curvature, gesture, pen, status, tool } = state
  if (status !== before && status !== null) return
  if (freehandStart(state)) studio.status(HELD_LINE)
  else if (gesture) studio.status(tool === 'pen' && pen ? HELD_ANCHOR : HELD)
  else studio.status(pen || curvature ? IN_PATH : HOW)
}

/** Where a line goes on that is drawn freehand: arrow keys alone would draw stairs. */
export function freehandStart({ gesture, keyPointer, toolState }: DrawStudioState): DrawPoint | undefined {
  const isFreehand = gesture && (drawToolById(gesture.toolId)?.paint || (isObject(gesture.data) && 'trail' in gesture.data))
  return keyPointer && isFreehand ? (toolState[LINE] as DrawPoint | undefined) : undefined
}
const keepStart = (studio: PointedEditor, p: DrawPoint) => studio.set(({ toolState }) => ({ toolState: { ...toolState, [LINE]: p } }))
function drawLine(studio: PointedEditor, from: DrawPoint, to: DrawPoint): void {
  const count = Math.ceil((Math.hypot(to.x - from.x, to.y - from.y) * studio.get().zoom) / STEP_PIXELS)
  for (let at = 1; at <= count; at++)
    studio.pointerMove(eventAt(studio, { x: from.x + ((to.x - from.x) * at) / count, y: from.y + ((to.y - from.y) * at) / count }))
  keepStart(studio, to)
}

function press(studio: PointedEditor, p: DrawPoint): void {
  const state = studio.get()
  const { gesture, pen, status } = state
  const isAt = (point: DrawPoint | undefined) => point?.x === p.x && point.y === p.y
  const start = freehandStart(state)
  if (start && !isAt(start)) drawLine(studio, start, p)
  else if (gesture) studio.pointerUp(eventAt(studio, p))
  // Twice on one place ends the path, as two clicks do.
  else if (pen && pen.length > 1 && isAt(pen.at(-1))) studio.doubleClick(eventAt(studio, p, 2))
  else {
    studio.pointerDown(eventAt(studio, p))
    keepStart(studio, p)
  }
  tellNext(studio, status)
}

function move(studio: PointedEditor, from: DrawPoint, [dx, dy]: readonly [number, number], event: DrawKeyEvent): void {
  const { zoom } = studio.get()
  const isFine = event.ctrlKey || event.metaKey
  const step = isFine ? 1 : Math.max(1, Math.round(STEP_PIXELS / zoom)) * (event.shiftKey ? FAR : 1)
  const p = { x: from.x + dx * step, y: from.y + dy * step }
  if (freehandStart(studio.get())) studio.set({ cursorPt: p })
  else studio.pointerMove(eventAt(studio, p))
  studio.status(`${p.x}, ${p.y}`)
  const seen = studio.viewport.visibleRect()
  if (seen && !isWithin(p, seen)) studio.viewport.panBy((-dx * seen.w * zoom) / 2, (-dy * seen.h * zoom) / 2)
}

/** The mouse is used again. */
export function leaveKeyPointer(studio: PointedEditor): void {
  const { keyPointer, status, tool } = studio.get()
  const inHand = drawToolById(tool)
  if (keyPointer || (status !== null && inHand && status === keyHint(inHand))) studio.set({ keyPointer: false, status: null })
}

/** Whether the key was meant for the pointer. */
export function keyPointerTakes(studio: PointedEditor, event: DrawKeyEvent): boolean {
  const state = studio.get()
  if (event.altKey || state.readOnly || !isMovedByKeys(drawToolById(state.tool))) return false
  const { cursorPt, curvature, keyPointer, pen } = state
  const way = ARROWS[event.key]
  if (keyPointer && cursorPt && way) {
    move(studio, cursorPt, way, event)
    return true
  }
  if (event.ctrlKey || event.metaKey) return false
  if (event.key === 'Enter') {
    // A path that was begun with the mouse ends with Enter.
    if (!keyPointer && (pen || curvature)) return false
    if (keyPointer && cursorPt) press(studio, cursorPt)
    else show(studio)
    return true
  }
  if (!keyPointer || event.key !== 'Escape') return false
  // The first one ends the path.
  const isInPath = !!pen || !!curvature
  studio.set(isInPath ? { status: HOW } : { keyPointer: false, status: null })
  return !isInPath
}
