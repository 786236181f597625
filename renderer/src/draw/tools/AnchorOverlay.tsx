// The anchors of the selected paths with their handles, and faintly those of the path under the pointer.
import type { DrawAnchor } from '../../../../shared/draw/doc/types.ts'
import { getHandle } from '../../../../shared/draw/geometry/anchors.ts'
import { pathData, transformPathNodes } from '../../../../shared/draw/geometry/path.ts'
import { pickedPlaces, placeBounds } from '../../../../shared/draw/ops/selection.ts'
import { selectedAnchorIndex, showsAnchorHandles } from '../core/anchorSelection.ts'
import type { DrawStudioState } from '../core/state.ts'
import { ACCENT } from './marquee.tsx'
import { cornerWidgets, editablePaths, onPage, type PathPlace, pathHitAt, selectedPaths } from './pathHits.ts'

interface Shown {
  state: DrawStudioState
  k: number
}
/** With more anchors than these, an element each would hold up every move: they are drawn as one. */
const MOST_SINGLE = 1500

const outlineOf = ({ isPlain, matrix, object }: PathPlace): string =>
  pathData(isPlain ? object.path : transformPathNodes(object.path, matrix), false)
const squaresOf = (place: PathPlace, size: number): string =>
  place.object.path.subpaths
    .flatMap(({ nodes }) => nodes.map((anchor) => onPage(place, anchor)))
    .map(({ x, y }) => `M${x - size / 2} ${y - size / 2}h${size}v${size}h${-size}z`)
    .join('')

export function AnchorOverlay({ hover = true, k, state, widgets = false }: Shown & { widgets?: boolean; hover?: boolean }) {
  const chosen = selectedPaths(state)
  return (
    <g id="draw-anchor-overlay" data-testid="draw-anchor-overlay" fill="none" stroke={ACCENT} strokeWidth={k} pointerEvents="none">
      {hover && <HoveredPath state={state} k={k} />}
      <OtherObjects state={state} />
      {selectedAnchorIndex(state).count > MOST_SINGLE
        ? chosen.map((place) => (
            <g key={place.object.id}>
              <path d={outlineOf(place)} />
              <path d={squaresOf(place, 5 * k)} fill="#ffffff" />
            </g>
          ))
        : chosen.map((place) => <ChosenPath key={place.object.id} place={place} state={state} k={k} />)}
      {widgets &&
        cornerWidgets(state).map(({ at, ref }) => (
          <circle
            key={`${ref.id} ${ref.si} ${ref.ni}`}
            data-testid="draw-corner-widget"
            cx={at.x}
            cy={at.y}
            r={3.5 * k}
            fill="#ffffff"
            strokeWidth={1.2 * k}
          />
        ))}
    </g>
  )
}

/** What is chosen and has no anchors: texts, pictures, whole groups. */
function OtherObjects({ state: { doc, selection } }: { state: DrawStudioState }) {
  return pickedPlaces(doc, selection).map((place) => {
    const box = place.node.type === 'path' ? undefined : placeBounds(place)
    return box && <rect key={place.node.id} x={box.x} y={box.y} width={box.w} height={box.h} />
  })
}

function HoveredPath({ k, state }: Shown) {
  const { cursorPt, gesture, selection } = state
  const hit = cursorPt && !gesture ? pathHitAt(state, cursorPt, { handles: false }) : null
  const id = hit && (hit.kind === 'segment' ? hit.id : hit.ref.id)
  const place = id && !selection.includes(id) ? editablePaths(state).find(({ object }) => object.id === id) : undefined
  if (!place) return null
  return (
    <g opacity={0.8} data-testid="draw-anchor-hover">
      <path d={outlineOf(place)} />
      <path d={squaresOf(place, 5 * k)} fill="#ffffff" />
    </g>
  )
}

/** White below the line: a drawing may have its very colour. */
const Halo = ({ d, k }: { d: string; k: number }) => <path d={d} stroke="#ffffff" strokeWidth={3 * k} opacity={0.75} />

function ChosenPath({ k, place, state }: Shown & { place: PathPlace }) {
  const { object } = place
  const chosen = selectedAnchorIndex(state)
  const outline = outlineOf(place)
  const anchors = object.path.subpaths.flatMap(({ nodes }, si) => nodes.map((anchor, ni) => ({ anchor, ref: { id: object.id, si, ni } })))
  return (
    <g data-testid={`draw-anchors-${object.id}`}>
      <Halo d={outline} k={k} />
      <path d={outline} />
      <Halo d={squaresOf(place, 7 * k)} k={1.6 * k} />
      {anchors.map(({ anchor, ref }) =>
        showsAnchorHandles(state, ref) ? <Handles key={`${ref.si} ${ref.ni}`} anchor={anchor} place={place} k={k} /> : null,
      )}
      {anchors.map(({ anchor, ref }) => {
        const { x, y } = onPage(place, anchor)
        const isChosen = chosen.has(ref)
        return (
          <rect
            key={`${ref.si} ${ref.ni}`}
            data-selected={isChosen}
            x={x - 3.5 * k}
            y={y - 3.5 * k}
            width={7 * k}
            height={7 * k}
            fill={isChosen ? ACCENT : '#ffffff'}
            strokeWidth={1.5 * k}
          />
        )
      })}
    </g>
  )
}

export function Handles({ anchor, k, place, radius = 3 }: { anchor: DrawAnchor; k: number; place?: PathPlace; radius?: number }) {
  const from = place ? onPage(place, anchor) : anchor
  return (['in', 'out'] as const).map((side) => {
    const handle = getHandle(anchor, side)
    if (!handle) return null
    const { x, y } = place ? onPage(place, handle) : handle
    return (
      <g key={side}>
        <line x1={from.x} y1={from.y} x2={x} y2={y} stroke="#ffffff" strokeWidth={3 * k} opacity={0.75} />
        <line x1={from.x} y1={from.y} x2={x} y2={y} opacity={0.7} />
        <circle cx={x} cy={y} r={radius * k} fill={ACCENT} stroke="#ffffff" />
      </g>
    )
  })
}
