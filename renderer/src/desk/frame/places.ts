// Where each widget stands on the desk, in units of the desk: a free one at its own place, a child in the cell its section gives it.
// All stand in one layer, so that joining or leaving a section never tears a body (a page, a player) out of the document.
import type { Rect } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { childrenOf, normaliseSectionLayout, SECTION_INSET, sectionCells, sectionSizeFor } from '../../lib/deskGeometry/sections.ts'
import { IdWatchers, useWatched } from '../../lib/storeKit/idWatchers.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

export interface Place extends Rect {
  id: string
  zIndex: number
  /** "free": inside a section that leaves places to the user. "cell": the section decides. "card": the section draws it small. "tile": another arrangement than the desk's own. */
  as: 'loose' | 'section' | 'free' | 'cell' | 'card' | 'tile'
  sectionId: string | null
}

function placeAll(widgets: readonly Widget[]): Map<string, Place> {
  const places = new Map<string, Place>()
  const sections = new Map(widgets.filter((widget) => widget.kind === 'section').map((widget) => [widget.id, widget]))
  const add = (widget: Widget, rect: Rect, as: Place['as'], sectionId: string | null = null) => {
    const { x, y, width, height } = rect
    places.set(widget.id, { id: widget.id, zIndex: widget.zIndex, x, y, width, height, as, sectionId })
  }
  for (const widget of widgets) {
    if (widget.archived || widget.pinned || widget.kind === 'minimap') continue
    // A child whose section is gone stands on the desk itself, or nobody would ever see it again.
    if (widget.kind !== 'section' && !sections.has(widget.parentSectionId ?? '')) add(widget, widget, 'loose')
  }
  for (const section of sections.values()) {
    if (section.archived || section.pinned) continue
    const layout = normaliseSectionLayout(section.layout)
    const children = childrenOf(section.id, widgets).filter((child) => !child.pinned)
    add(section, { x: section.x, y: section.y, ...sectionSizeFor(children, layout) }, 'section')
    const as = layout === 'free' ? 'free' : layout === 'icons' || layout === 'list' ? 'card' : 'cell'
    for (const [index, cell] of sectionCells(children, layout).entries()) {
      const child = children[index]
      const at = { ...cell, x: section.x + SECTION_INSET + cell.x, y: section.y + SECTION_INSET + cell.y }
      if (child) add(child, at, as, section.id)
    }
  }
  return places
}

const same = (a: Place | undefined, b: Place) =>
  !!a &&
  a.x === b.x &&
  a.y === b.y &&
  a.width === b.width &&
  a.height === b.height &&
  a.zIndex === b.zIndex &&
  a.as === b.as &&
  a.sectionId === b.sectionId

let source: readonly Widget[] | null = null
let places = new Map<string, Place>()
const watchers = new IdWatchers()

let arranged: ReadonlyMap<string, Place> | null = null
export const isArranged = () => arranged !== null

/** Puts the frames elsewhere than the desk has them; null puts them back. */
export function arrangeFrames(next: ReadonlyMap<string, Place> | null) {
  const old = allPlaces()
  arranged = next
  const now = allPlaces()
  watchers.tellWhere((id) => now.get(id) !== old.get(id))
}

export function allPlaces(): ReadonlyMap<string, Place> {
  if (arranged) return arranged
  const { widgets } = useWidgetStore.getState()
  if (widgets === source) return places
  source = widgets
  const next = placeAll(widgets)
  for (const [id, place] of next) {
    const old = places.get(id)
    if (old && same(old, place)) next.set(id, old)
  }
  places = next
  return places
}

export const placeOf = (id: string): Place | undefined => allPlaces().get(id)

useWidgetStore.subscribe((state, before) => {
  if (state.widgets === before.widgets) return
  const old = places
  const now = allPlaces()
  watchers.tellWhere((id) => now.get(id) !== old.get(id))
})

export const usePlace = (id: string): Place | undefined => useWatched(watchers, id, () => placeOf(id))
