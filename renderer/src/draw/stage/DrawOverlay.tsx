// What stands over the artwork without belonging to it: artboards' names, grid, guides, what tools show, and the selection frame.
import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { DrawBox, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { cornersOf } from '../../../../shared/draw/geometry/boxes.ts'
import { isTranslation, mapPoint } from '../../../../shared/draw/geometry/matrix.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { join } from '../../lib/kit/join.ts'
import { freehandStart, showsKeyPointer } from '../core/keyPointer.ts'
import type { DrawStudioState } from '../core/state.ts'
import type { DrawStudioController } from '../core/studio.ts'
import { ACCENT } from '../tools/marquee.tsx'
import { type DrawTool, drawToolById, listDrawTools } from '../tools/registry.ts'
import { HANDLE_SIZE, HANDLES, handlePoint, KNOB_RADIUS, knobPoint } from '../transform/handles.ts'
import styles from './DrawCanvas.module.css'

export const GRID_SPACING = 20

const withOverlay = (): DrawTool[] =>
  listDrawTools()
    .filter(({ Overlay }) => Overlay)
    .toSorted((a, b) => (a.overlayOrder ?? 0) - (b.overlayOrder ?? 0))

export function DrawOverlay({ studio }: { studio: DrawStudioController }) {
  const state = useStore(studio.store)
  const k = 1 / state.zoom
  const board = activeArtboard(state.doc)
  return (
    <g id="draw-overlay">
      {!state.hidesArtboards && <Artboards state={state} k={k} />}
      {state.showGrid && <Grid board={board} k={k} />}
      <Guides state={state} k={k} />
      {withOverlay().map(({ id, Overlay }) => Overlay && <Overlay key={id} state={state} k={k} />)}
      {!drawToolById(state.tool)?.anchorTool && state.editingText === null && <SelectionFrame state={state} k={k} />}
      {showsKeyPointer(state) && <KeyPointer state={state} k={k} />}
    </g>
  )
}

interface Shown {
  state: DrawStudioState
  k: number
}

function Artboards({ state: { doc }, k }: Shown) {
  const active = activeArtboard(doc)
  return doc.artboards.map((board, at) => {
    const { id, name, x, y, w, h } = board
    const isActive = board === active
    // About as many letters as fit over the artboard.
    const most = Math.max(3, Math.floor(w / k / 6))
    const label = `${at + 1} – ${name}`
    return (
      <g key={id} className={join(styles.board, isActive && styles.activeBoard)}>
        <rect x={x} y={y} width={w} height={h} strokeWidth={k} />
        <text x={x} y={y - 7 * k} fontSize={11 * k}>
          {label.length > most ? `${label.slice(0, most - 1)}…` : label}
        </text>
      </g>
    )
  })
}

function Grid({ board: { x, y, w, h }, k }: { board: DrawBox; k: number }) {
  const lines = []
  for (let at = 1; at <= Math.floor(w / GRID_SPACING); at++) lines.push(`M${x + at * GRID_SPACING} ${y}v${h}`)
  for (let at = 1; at <= Math.floor(h / GRID_SPACING); at++) lines.push(`M${x} ${y + at * GRID_SPACING}h${w}`)
  return <path d={lines.join('')} fill="none" stroke="#0ea5e9" strokeWidth={k} opacity={0.25} />
}

/** Filled while it is pressed. */
function KeyPointer({ state, k }: Shown) {
  const { cursorPt, gesture } = state
  if (!cursorPt) return null
  const from = freehandStart(state)
  const { x, y } = cursorPt
  const cross = `M${x - 14 * k} ${y}H${x - 4 * k}M${x + 4 * k} ${y}H${x + 14 * k}M${x} ${y - 14 * k}V${y - 4 * k}M${x} ${y + 4 * k}V${y + 14 * k}`
  return (
    <g data-testid="draw-key-pointer" pointerEvents="none">
      {from && <path d={`M${from.x} ${from.y}L${x} ${y}`} stroke={ACCENT} strokeWidth={k} strokeDasharray={`${3 * k} ${3 * k}`} />}
      <path d={cross} stroke="#ffffff" strokeWidth={4 * k} />
      <path d={cross} stroke={ACCENT} strokeWidth={2 * k} />
      {gesture && <circle cx={x} cy={y} r={3 * k} fill={ACCENT} stroke="#ffffff" strokeWidth={k} />}
    </g>
  )
}

/** As long as anybody can see. */
const FAR = 100_000
function Guides({ state: { guides }, k }: Shown) {
  return guides.map(({ axis, at }) => (
    <path
      key={`${axis} ${at}`}
      d={axis === 'x' ? `M${at} ${-FAR}V${FAR}` : `M${-FAR} ${at}H${FAR}`}
      stroke="var(--draw-guide)"
      strokeWidth={k}
    />
  ))
}

/** The others do not take hold of the handles. */
const FRAME_TOOLS = new Set(['select', 'freeTransform'])
function SelectionFrame({ state, k }: Shown) {
  const { carried, doc, readOnly, selection, tool } = state
  const box = useMemo(() => selectionBounds(doc, selection), [doc, selection])
  if (!box) return null
  const points = (corners: readonly DrawPoint[]) => corners.map(({ x, y }) => `${x},${y}`).join(' ')
  // What the hand turns and scales is not in the drawing yet; what it moves takes the frame along.
  if (carried && !isTranslation(carried.matrix)) {
    const corners = cornersOf(box).map((corner) => mapPoint(carried.matrix, corner))
    return <polygon id="draw-selection" points={points(corners)} fill="none" stroke={ACCENT} strokeWidth={k} />
  }
  const knob = knobPoint(box, state.zoom)
  const top = handlePoint(box, 'n')
  const size = HANDLE_SIZE * k
  const dress = { fill: '#ffffff', stroke: ACCENT, strokeWidth: 1.5 * k }
  return (
    <g id="draw-selection">
      {/* Things are often drawn in this very colour. */}
      <rect x={box.x} y={box.y} width={box.w} height={box.h} fill="none" stroke="#ffffff" strokeWidth={3 * k} opacity={0.7} />
      <rect data-selection="" x={box.x} y={box.y} width={box.w} height={box.h} fill="none" stroke={ACCENT} strokeWidth={k} />
      {!readOnly && FRAME_TOOLS.has(tool) && (
        <>
          <path d={`M${top.x} ${top.y}L${knob.x} ${knob.y}`} stroke={ACCENT} strokeWidth={k} />
          <circle data-knob="" cx={knob.x} cy={knob.y} r={KNOB_RADIUS * k} {...dress} />
          {HANDLES.map((handle) => {
            const { x, y } = handlePoint(box, handle)
            return <rect key={handle} data-handle={handle} x={x - size / 2} y={y - size / 2} width={size} height={size} {...dress} />
          })}
        </>
      )}
    </g>
  )
}
