// What putting a widget down means: where it lands, which section it joins or leaves, and who makes room for it.
import { collides, findFreeSpot, LAYOUT_GAP, resolveOverlaps } from '../../../../shared/placement/overlaps.ts'
import type { Rect, Spot } from '../../../../shared/placement/types.ts'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'
import { childrenOf, looseObstacles, normaliseSectionLayout, SECTION_INSET, sectionSizeFor } from '../../lib/deskGeometry/sections.ts'
import { playConfirmCue, playDismissCue } from '../../lib/sound/sounds.ts'
import type { WidgetChangeOfMany } from '../../lib/stores/widgetState.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { canvasNavPrefs } from '../canvas/navPrefs.ts'
import { bringIntoSight } from '../canvas/views.ts'
import { CORRECTION, SECTION_DRAG_OUT_TOLERANCE, SNAP_GRID } from '../constants.ts'
import { placeFrame, settleFrames } from './frameElements.ts'
import { allPlaces, placeOf } from './places.ts'

const grid = () => (canvasNavPrefs().snapToGridEnabled ? SNAP_GRID : 1)
const onGrid = (value: number) => Math.round(value / grid()) * grid()
const inside = (value: number) => Math.max(0, Math.round(value))
const isFar = (a: Spot, b: Spot) => Math.abs(a.x - b.x) > CORRECTION || Math.abs(a.y - b.y) > CORRECTION
const sizeOf = ({ width, height }: Rect) => ({ width, height })

/** The section into which a widget with its upper left corner there would drop. */
export function sectionUnderPoint(x: number, y: number): string | null {
  let found: { id: string; zIndex: number } | null = null
  for (const place of allPlaces().values()) {
    const holds = place.as === 'section' && x > place.x && y > place.y && x < place.x + place.width && y < place.y + place.height
    if (holds && (!found || place.zIndex >= found.zIndex)) found = place
  }
  return found?.id ?? null
}

const others = (sectionId: string, exceptId: string) =>
  childrenOf(sectionId, useWidgetStore.getState().widgets).filter((child) => child.id !== exceptId)

/** The frame shows where the widget belongs, also when the record did not change and nothing is drawn. */
export function showPlace(id: string) {
  const place = placeOf(id)
  if (place) placeFrame(id, place)
}
/** One that found no room where it stood is not to vanish from the user's eyes. */
export function followIfMoved(id: string, from: Spot) {
  const place = placeOf(id)
  if (place && isFar(place, from)) bringIntoSight(id)
}

async function save(changes: WidgetChangeOfMany[]) {
  const saving = useWidgetStore.getState().updateMany(changes)
  for (const { id } of changes) showPlace(id)
  await saving
}

/**
 * Who is covered moves away, and who stands where these go. What only stands close by is left in peace: sent off sideways it
 * would fly across the desk for the sake of a gap. What stood close together elsewhere stays as it was put, too.
 */
function makeRoom(moved: Rect, neighbours: readonly (Rect & { id: string })[], fixed: readonly Rect[] = []): Map<string, Spot> {
  const isClose = (other: Rect) => collides(moved, other, LAYOUT_GAP) && !collides(moved, other, 0)
  const stays = [...fixed, ...neighbours.filter(isClose)]
  const inTheWay = new Set(neighbours.filter((other) => collides(moved, other, 0)))
  for (;;) {
    const pushed = resolveOverlaps(moved, [...inTheWay], stays)
    const taken = Array.from(inTheWay, (other) => ({ ...other, ...pushed.get(other.id) })).filter(({ id }) => pushed.has(id))
    const met = neighbours.filter(
      (other) => !inTheWay.has(other) && !isClose(other) && taken.some((rect) => collides(rect, other, LAYOUT_GAP)),
    )
    if (!met.length) return pushed
    for (const other of met) inTheWay.add(other)
  }
}

/** A section that grows must not swallow what stands beside it. What it covered before is left as it was. */
function pushedBySection(section: Widget, size: WidgetSize, loose: readonly (Rect & { id: string })[]) {
  const before = placeOf(section.id) ?? section
  const beside = loose.filter((other) => other.id !== section.id && !collides(before, other, 0))
  return makeRoom({ x: section.x, y: section.y, ...size }, beside)
}

/** `at` is relative to the section's content. */
async function putInto(section: Widget, widget: Widget, at: Spot) {
  const { widgets, bumpLayoutVersion } = useWidgetStore.getState()
  const layout = normaliseSectionLayout(section.layout)
  const { x, y } = layout === 'free' ? findFreeSpot({ ...at, ...sizeOf(widget) }, others(section.id, widget.id)) : at
  const grown = sectionSizeFor([...others(section.id, widget.id), { x, y, ...sizeOf(widget) }], layout)
  const pushed = section.pinned ? new Map<string, Spot>() : pushedBySection(section, grown, looseObstacles(widgets, widget.id))
  settleFrames([widget.id, ...pushed.keys()])
  const moves = Array.from(pushed, ([id, patch]) => ({ id, patch }))
  await save([{ id: widget.id, patch: { parentSectionId: section.id, x, y } }, ...moves])
  bumpLayoutVersion()
}

async function putOntoDesk(widget: Widget, at: Spot) {
  const { widgets, bumpLayoutVersion } = useWidgetStore.getState()
  settleFrames([widget.id])
  const spot = findFreeSpot({ x: Math.round(at.x), y: Math.round(at.y), ...sizeOf(widget) }, looseObstacles(widgets, widget.id))
  await save([{ id: widget.id, patch: { parentSectionId: null, ...spot } }])
  bumpLayoutVersion()
}

/** Where nobody pointed at a place: below what the section holds, or beside it on the desk. */
export async function changeSection(widget: Widget, sectionId: string | null): Promise<void> {
  const section = widgetById(sectionId ?? '')
  if (!section) return putOntoDesk(widget, placeOf(widget.id) ?? widget)
  const lowest = others(section.id, widget.id).map(({ y, height }) => y + height + LAYOUT_GAP)
  await putInto(section, widget, { x: 0, y: Math.max(0, ...lowest) })
}

/** `at`: the upper left corner of the frame, on the desk. */
export async function finishWidgetDrag(widget: Widget, at: Spot): Promise<void> {
  const { widgets } = useWidgetStore.getState()
  const section = widget.parentSectionId ? widgetById(widget.parentSectionId) : undefined
  if (section) return dropChild(widget, section, { x: at.x - section.x - SECTION_INSET, y: at.y - section.y - SECTION_INSET })

  const target = widgetById(sectionUnderPoint(at.x, at.y) ?? '')
  if (target) {
    playConfirmCue()
    return putInto(target, widget, { x: inside(at.x - target.x - SECTION_INSET), y: inside(at.y - target.y - SECTION_INSET) })
  }

  // The widget stays where the user put it; its neighbours move.
  const spot = { x: onGrid(at.x), y: onGrid(at.y) }
  const obstacles = looseObstacles(widgets, widget.id)
  const moved = { ...spot, ...sizeOf(widget) }
  const isSection = ({ kind }: { kind: string }) => kind === 'section'
  const pushed = makeRoom(
    moved,
    obstacles.filter((other) => !isSection(other)),
    obstacles.filter(isSection),
  )
  settleFrames(pushed.keys())
  // A child without its section is put on the desk for good.
  const patch = widget.parentSectionId ? { ...spot, parentSectionId: null } : spot
  await save([{ id: widget.id, patch }, ...Array.from(pushed, ([id, patch]) => ({ id, patch }))])
}

/** `at` is relative to the section's content. */
async function dropChild(widget: Widget, section: Widget, at: Spot) {
  const { widgets } = useWidgetStore.getState()
  const layout = normaliseSectionLayout(section.layout)
  const size = sectionSizeFor(childrenOf(section.id, widgets), layout)
  const isOut = (value: number, length: number) =>
    value < -SECTION_DRAG_OUT_TOLERANCE || value > length - 2 * SECTION_INSET + SECTION_DRAG_OUT_TOLERANCE
  if (isOut(at.x, size.width) || isOut(at.y, size.height)) {
    playDismissCue()
    return putOntoDesk(widget, { x: section.x + SECTION_INSET + at.x, y: section.y + SECTION_INSET + at.y })
  }
  if (layout !== 'free') {
    settleFrames([widget.id])
    return showPlace(widget.id)
  }
  const wanted = { x: inside(at.x), y: inside(at.y), ...sizeOf(widget) }
  const spot = findFreeSpot(wanted, others(section.id, widget.id))
  if (isFar(spot, wanted)) settleFrames([widget.id])
  await save([{ id: widget.id, patch: spot }])
}

/** `rect`: the frame as the user left it, on the desk. */
export async function finishWidgetResize(widget: Widget, rect: Rect): Promise<void> {
  const { widgets, update } = useWidgetStore.getState()
  const section = widget.parentSectionId ? widgetById(widget.parentSectionId) : undefined
  const size = { width: Math.round(rect.width), height: Math.round(rect.height) }
  let patch: WidgetPatch
  if (widget.pinned) {
    const spot = widget.pinnedZone ? {} : { pinnedScreenX: Math.round(rect.x), pinnedScreenY: Math.round(rect.y) }
    patch = { ...size, ...spot }
  } else if (section && normaliseSectionLayout(section.layout) !== 'free') patch = size
  else if (section) {
    const wanted = { x: inside(rect.x - section.x - SECTION_INSET), y: inside(rect.y - section.y - SECTION_INSET), ...size }
    patch = { ...size, ...findFreeSpot(wanted, others(section.id, widget.id)) }
  } else {
    const snapped = { width: Math.max(grid(), onGrid(rect.width)), height: Math.max(grid(), onGrid(rect.height)) }
    const wanted = { x: onGrid(rect.x), y: onGrid(rect.y), ...snapped }
    patch = { ...snapped, ...findFreeSpot(wanted, looseObstacles(widgets, widget.id)) }
  }
  settleFrames([widget.id])
  const saving = update(widget.id, patch)
  showPlace(widget.id)
  if (!widget.pinned && !section) followIfMoved(widget.id, rect)
  await saving
}

/** A section is freed of what it would cover, together with all it holds. */
export async function finishSectionDrag(section: Widget, at: Spot): Promise<void> {
  const { widgets } = useWidgetStore.getState()
  const place = placeOf(section.id)
  const wanted = { x: Math.round(at.x), y: Math.round(at.y), ...sizeOf(place ?? section) }
  const spot = findFreeSpot(wanted, looseObstacles(widgets, section.id))
  const children = childrenOf(section.id, widgets).map(({ id }) => id)
  if (isFar(spot, wanted)) settleFrames([section.id, ...children])
  const saving = useWidgetStore.getState().update(section.id, spot)
  for (const id of [section.id, ...children]) showPlace(id)
  await saving
}
