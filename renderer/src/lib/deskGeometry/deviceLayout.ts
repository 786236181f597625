// Positions that hold on this device only, for the widgets that stand free on the desk.
import type { DeskLayoutObject } from '../../../../shared/records/desk.ts'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'

export const GEOMETRY_KEYS = ['x', 'y', 'width', 'height'] as const
export type Geometry = Partial<Pick<Widget, (typeof GEOMETRY_KEYS)[number]>>

export const isFreeStanding = (widget: Pick<Widget, 'parentSectionId' | 'kind' | 'pinned'>) =>
  !widget.parentSectionId && widget.kind !== 'section' && !widget.pinned

export const captureDeviceLayout = (widgets: readonly Widget[]): DeskLayoutObject[] =>
  widgets.filter(isFreeStanding).map(({ id, x, y, width, height, zIndex }) => ({ objectId: id, x, y, width, height, zIndex }))

/** Widgets without an object keep their own place and their identity. */
export function applyDeviceLayout(widgets: readonly Widget[], objects: readonly DeskLayoutObject[]): Widget[] {
  const byId = new Map(objects.map((object) => [object.objectId, object]))
  return widgets.map((widget) => {
    const object = isFreeStanding(widget) ? byId.get(widget.id) : undefined
    return object ? { ...widget, x: object.x, y: object.y, width: object.width, height: object.height } : widget
  })
}

export function splitGeometry(patch: WidgetPatch): { geometry: Geometry; rest: WidgetPatch } {
  const geometry: Geometry = {}
  const rest = { ...patch }
  for (const key of GEOMETRY_KEYS) {
    if (patch[key] === undefined) continue
    geometry[key] = patch[key]
    delete rest[key]
  }
  return { geometry, rest }
}

export const hasGeometry = (patch: WidgetPatch) => GEOMETRY_KEYS.some((key) => patch[key] !== undefined)
