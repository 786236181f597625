// The tools that draw a shape by dragging its box: each is a line of words and `makeShapeTool`.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { INK, NO_PAINT, solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawBox, DrawPathObject, DrawPoint, DrawStroke, ShapeKind } from '../../../../shared/draw/doc/types.ts'
import { boxBetween } from '../../../../shared/draw/geometry/boxes.ts'
import { pathToSvgD } from '../../../../shared/draw/geometry/path.ts'
import { DEFAULT_CORNER, type ShapeParameters, shapeKindPath } from '../../../../shared/draw/geometry/shapes.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import { resolvePaint } from '../../../../shared/draw/render/paint.ts'
import { intoView } from '../clipboard/insert.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawStudioState } from '../core/state.ts'
import { ACCENT } from './marquee.tsx'
import type { DrawTool } from './registry.ts'

export interface ShapeToolWords {
  id: string
  kind: ShapeKind
  label: string
  icon: string
  order: number
  key?: string
  undoLabel: string
}
interface ShapeData {
  shapeKind: ShapeKind
  from: DrawPoint
  to: DrawPoint
}

const LINE_STROKE: DrawStroke = { paint: solid(INK), width: 2, cap: 'round' }
const LEAST = 1

/** Both sides as long as the longer one; a line takes the nearest of eight directions. */
export function squared({ x, y }: DrawPoint, to: DrawPoint, kind?: ShapeKind): DrawPoint {
  const dx = to.x - x
  const dy = to.y - y
  if (kind === 'line') {
    const angle = (Math.round(Math.atan2(dy, dx) / (Math.PI / 4)) * Math.PI) / 4
    const along = dx * Math.cos(angle) + dy * Math.sin(angle)
    return { x: x + along * Math.cos(angle), y: y + along * Math.sin(angle) }
  }
  const side = Math.max(Math.abs(dx), Math.abs(dy))
  return { x: x + side * (Math.sign(dx) || 1), y: y + side * (Math.sign(dy) || 1) }
}

const boxOf = ({ from, shapeKind, to }: ShapeData): DrawBox =>
  shapeKind === 'line' ? { ...from, w: to.x - from.x, h: to.y - from.y } : boxBetween(from, to)
function parametersOf(kind: ShapeKind, { w, h }: DrawBox): ShapeParameters {
  if (kind === 'roundRect') return { cornerRadius: DEFAULT_CORNER * Math.min(w, h) }
  if (kind === 'polygon') return { sides: 6 }
  return kind === 'star' ? { sides: 5, innerRatio: 0.5 } : {}
}
function shapeOf(data: ShapeData, { fill, stroke }: Pick<DrawStudioState, 'fill' | 'stroke'>): DrawPathObject {
  const { shapeKind } = data
  const box = boxOf(data)
  const parameters = parametersOf(shapeKind, box)
  const line = shapeKind === 'line' ? (stroke ?? LINE_STROKE) : stroke
  const path = shapeKindPath(shapeKind, box, parameters)
  const paint = shapeKind === 'line' ? NO_PAINT : fill
  return { id: drawId('obj'), type: 'path', path, fill: paint, ...(line && { stroke: line }), shapeKind, ...parameters }
}

function keepShape(editor: DrawEditor, shape: DrawPathObject, { id, undoLabel }: Pick<ShapeToolWords, 'id' | 'undoLabel'>): void {
  const state = editor.get()
  editor.history.commit(addObjectToLayer(state.doc, shape), undoLabel)
  editor.select([shape.id])
  if (state.toolLocked !== id) editor.setTool('select')
}

/** Of the shorter side of what is seen. */
const PLACED_SHARE = 0.25
function shapeInView(editor: DrawEditor, shapeKind: ShapeKind): DrawPathObject {
  const state = editor.get()
  const { h, w } = editor.viewport.visibleRect() ?? activeArtboard(state.doc)
  // Even, so that its middle lies on a whole unit.
  const side = Math.max(2, 2 * Math.round((Math.min(w, h) * PLACED_SHARE) / 2))
  const shape = shapeOf({ shapeKind, from: { x: 0, y: 0 }, to: { x: side, y: shapeKind === 'line' ? 0 : side } }, state)
  return intoView(editor, [shape])[0] as DrawPathObject
}

export function makeShapeTool({ id, kind, undoLabel, ...words }: ShapeToolWords): DrawTool {
  return {
    id,
    ...words,
    group: 2,
    flyout: 'shapes',
    cursor: 'crosshair',
    overlayOrder: 20,
    onPointerDown(editor, { p }) {
      editor.set({ gesture: { toolId: id, data: { shapeKind: kind, from: p, to: p } satisfies ShapeData } })
    },
    onPointerMove(editor, { p, shiftKey }) {
      const data = editor.get().gesture?.data as ShapeData
      editor.set({ gesture: { toolId: id, data: { ...data, to: shiftKey ? squared(data.from, p, kind) : p } } })
    },
    onPointerUp(editor) {
      const data = editor.get().gesture?.data as ShapeData
      const { w, h } = boxOf(data)
      if (Math.max(Math.abs(w), Math.abs(h)) <= LEAST) return
      keepShape(editor, shapeOf(data, editor.get()), { id, undoLabel })
    },
    onPlace(editor) {
      keepShape(editor, shapeInView(editor, kind), { id, undoLabel })
      editor.status('Arrow keys move it; with Ctrl they change its size.')
    },
    Overlay({ state, k }) {
      if (state.gesture?.toolId !== id) return null
      const { fill, path } = shapeOf(state.gesture.data as ShapeData, state)
      const plain = resolvePaint(state.doc, fill)
      // A gradient is shown when the shape is there.
      const shown = plain.type === 'solid' ? plain.color : plain.type === 'none' ? 'none' : plain.stops[0]?.color
      return <path d={pathToSvgD(path)} fill={shown} stroke={ACCENT} strokeWidth={k} />
    },
  }
}
