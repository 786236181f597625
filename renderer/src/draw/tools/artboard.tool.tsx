// Makes, moves, copies and resizes artboards.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import type { DrawBox, DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { boxBetween } from '../../../../shared/draw/geometry/boxes.ts'
import {
  activeArtboard,
  addArtboard,
  artboardAtPoint,
  artboardById,
  duplicateArtboard,
  moveArtboards,
  normalizeArtboardBox,
  patchArtboard,
  setActiveArtboard,
} from '../../../../shared/draw/ops/artboards.ts'
import { copyWithFreshIds } from '../../../../shared/draw/ops/tree.ts'
import { reframePaintAfterArtboardChange } from '../commands/artboardPaint.ts'
import { ensureArtboardsEditable, movesArtWithArtboard } from '../commands/artboards.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import { HANDLE_SIZE, HANDLES, type HandleId, handlePoint, resizeBoxByHandle } from '../transform/handles.ts'
import { ACCENT, MARQUEE } from './marquee.tsx'
import type { DrawPointerEvent, DrawTool } from './registry.ts'
import { squared } from './shapeTool.tsx'

interface Resize {
  mode: 'resize'
  id: string
  handle: HandleId
  start: DrawBox
  before: DrawDocV2
  txn: HistoryTransaction
  resized: boolean
}
interface Move {
  mode: 'move'
  id: string
  from: DrawPoint
  to: DrawPoint
  before: DrawDocV2
  txn: HistoryTransaction
  moved: boolean
}
interface Duplicate {
  mode: 'dup'
  id: string
  from: DrawPoint
  to: DrawPoint
}
interface New {
  mode: 'new'
  from: DrawPoint
  to: DrawPoint
}
type ArtboardData = Resize | Move | Duplicate | New

const REACH_PIXELS = 6
const LEAST_PIXELS = 4

const put = (editor: DrawEditor, data: ArtboardData) => editor.set({ gesture: { toolId: 'artboard', data } })
const wayOf = ({ from, to }: { from: DrawPoint; to: DrawPoint }) => ({ dx: Math.round(to.x - from.x), dy: Math.round(to.y - from.y) })

export function artboardHandleAt(editor: DrawEditor, point: DrawPoint): HandleId | null {
  const { doc, zoom } = editor.get()
  const board = activeArtboard(doc)
  const isNear = (handle: HandleId) => {
    const { x, y } = handlePoint(board, handle)
    return Math.max(Math.abs(x - point.x), Math.abs(y - point.y)) <= REACH_PIXELS / zoom
  }
  return HANDLES.find(isNear) ?? null
}

function press(editor: DrawEditor, { altKey, p, shiftKey }: DrawPointerEvent): void {
  const { doc } = editor.get()
  if (!ensureArtboardsEditable(editor)) return
  const handle = shiftKey ? null : artboardHandleAt(editor, p)
  const active = activeArtboard(doc)
  if (handle) {
    const start = { x: active.x, y: active.y, w: active.w, h: active.h }
    put(editor, { mode: 'resize', id: active.id, handle, start, before: doc, txn: editor.history.begin('Resize Artboard'), resized: false })
    return
  }
  const board = shiftKey ? undefined : artboardAtPoint(doc, p)
  if (!board) {
    put(editor, { mode: 'new', from: p, to: p })
    return
  }
  if (board !== active) editor.set({ doc: setActiveArtboard(doc, board.id) })
  if (altKey) put(editor, { mode: 'dup', id: board.id, from: p, to: p })
  else {
    const txn = editor.history.begin('Move Artboard')
    put(editor, { mode: 'move', id: board.id, from: p, to: p, before: editor.doc(), txn, moved: false })
  }
}

function follow(editor: DrawEditor, { altKey, p, shiftKey }: DrawPointerEvent): void {
  const data = editor.get().gesture?.data as ArtboardData
  if (data.mode === 'new') put(editor, { ...data, to: shiftKey ? squared(data.from, p) : p })
  if (data.mode === 'dup') put(editor, { ...data, to: p })
  if (data.mode === 'move') {
    const { dx, dy } = wayOf({ from: data.from, to: p })
    if (!data.moved && !dx && !dy) return
    data.txn.preview(moveArtboards(data.before, [data.id], dx, dy, movesArtWithArtboard(editor.get())))
    put(editor, { ...data, to: p, moved: true })
  }
  if (data.mode === 'resize') {
    const box = normalizeArtboardBox(resizeBoxByHandle(data.start, data.handle, p, shiftKey, altKey))
    const next = patchArtboard(data.before, data.id, box)
    data.txn.preview(next)
    put(editor, { ...data, resized: next !== data.before })
  }
}

function release(editor: DrawEditor): void {
  const state = editor.get()
  const data = state.gesture?.data as ArtboardData
  if (data.mode === 'move') {
    const { dx, dy } = wayOf(data)
    if (dx || dy) data.txn.commit()
    else data.txn.cancel()
  } else if (data.mode === 'resize') {
    if (data.resized) {
      data.txn.commit()
      void reframePaintAfterArtboardChange(editor, data.before, data.id)
    } else data.txn.cancel()
  } else if (data.mode === 'dup') {
    const way = wayOf(data)
    if (!way.dx && !way.dy) return
    const options = { withArt: movesArtWithArtboard(state), copyNode: copyWithFreshIds }
    const { doc, newNodeIds } = duplicateArtboard(state.doc, data.id, drawId('artboard'), way, options)
    editor.history.commit(doc, 'Duplicate Artboard')
    editor.select(newNodeIds)
  } else {
    const box = boxBetween(data.from, data.to)
    if (Math.min(box.w, box.h) * state.zoom < LEAST_PIXELS) return
    editor.history.commit(addArtboard(state.doc, drawId('artboard'), box), 'New Artboard')
    const { artboards } = editor.doc()
    const count = artboards.length
    editor.status(`Artboard ${count} of ${count} — ${Math.round(box.w)} × ${Math.round(box.h)}.`)
  }
}

function ghostOf(doc: DrawDocV2, data: ArtboardData | undefined): DrawBox | undefined {
  if (data?.mode === 'new') return boxBetween(data.from, data.to)
  const board = data?.mode === 'dup' ? artboardById(doc, data.id) : undefined
  if (!board || data?.mode !== 'dup') return undefined
  const { dx, dy } = wayOf(data)
  return { x: board.x + dx, y: board.y + dy, w: board.w, h: board.h }
}

export default {
  id: 'artboard',
  label: 'Artboard',
  icon: 'dashboard_customize',
  group: 5,
  order: 158,
  key: 'Shift+O',
  cursor: 'crosshair',
  overlayOrder: 5,
  onPointerDown: press,
  onPointerMove: follow,
  onPointerUp: release,
  Overlay({ k, state: { doc, gesture, tool } }) {
    if (tool !== 'artboard') return null
    const active = activeArtboard(doc)
    const ghost = ghostOf(doc, gesture?.toolId === 'artboard' ? (gesture.data as ArtboardData) : undefined)
    const dashes = `${4 * k} ${3 * k}`
    const size = HANDLE_SIZE * k
    return (
      <g data-testid="draw-artboard-tool-overlay" fill="none" pointerEvents="none">
        {doc.artboards.map((board) => {
          const { h, id, w, x, y } = board
          const look =
            board === active ? { stroke: ACCENT, strokeWidth: 1.5 * k } : { stroke: '#a8a29e', strokeWidth: k, strokeDasharray: dashes }
          return <rect key={id} x={x} y={y} width={w} height={h} {...look} />
        })}
        {HANDLES.map((handle) => {
          const { x, y } = handlePoint(active, handle)
          return (
            <rect
              key={handle}
              data-testid={`draw-artboard-handle-${handle}`}
              x={x - size / 2}
              y={y - size / 2}
              width={size}
              height={size}
              fill="#ffffff"
              stroke={ACCENT}
              strokeWidth={1.5 * k}
            />
          )
        })}
        {ghost && (
          <rect
            data-testid="draw-artboard-ghost"
            x={ghost.x}
            y={ghost.y}
            width={ghost.w}
            height={ghost.h}
            fill={MARQUEE}
            stroke={ACCENT}
            strokeWidth={k}
            strokeDasharray={dashes}
          />
        )}
      </g>
    )
  },
} satisfies DrawTool
