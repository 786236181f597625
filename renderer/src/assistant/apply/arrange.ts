// The order of a desk: widgets in rows, in a section, wired to each other.
import type { Rect } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { drawnRect, looseWidgets, nextSectionColour, sectionSizeFor } from '../../lib/deskGeometry/sections.ts'
import { boundsOf, fitBoundsToView } from '../../lib/deskGeometry/view.ts'
import { measureCanvasViewport } from '../../lib/deskGeometry/viewport.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { widgetsOf } from './onDesk.ts'
import { counted, done, type Handlers, refused, resolveRef } from './types.ts'

const CELL = { width: 320, height: 240 }
const GAP = 24

/** They went to the desk's corner, and the user may be looking elsewhere. */
function showOnDesk(id: string, places: readonly Rect[]) {
  const { deskId, dockInset: inset } = useWidgetStore.getState()
  const bounds = boundsOf(places)
  const { width, height } = measureCanvasViewport()
  if (bounds && deskId === id) useWidgetStore.setState(fitBoundsToView(bounds, { width: inset + width, height, inset }))
}

export const arrangeHandlers: Handlers<'arrange-widgets' | 'create-section' | 'link-widgets'> = {
  async 'arrange-widgets'({ widgetIds }, { activeTaskId }) {
    if (!activeTaskId) return refused('Open a desk first — nothing to arrange.')
    const wanted = widgetIds?.length ? new Set(widgetIds) : null
    const widgets = (await widgetsOf(activeTaskId))
      .filter(({ id, archived, pinned, parentSectionId }) => !archived && !pinned && !parentSectionId && (!wanted || wanted.has(id)))
      .sort((a, b) => a.y - b.y || a.x - b.x)
    if (!widgets.length) return refused('No work widgets to arrange on the current canvas.')
    const columns = Math.max(1, Math.ceil(Math.sqrt(widgets.length)))
    const changes = widgets.map(({ id }, index) => ({
      id,
      patch: {
        x: (index % columns) * (CELL.width + GAP) + GAP,
        y: Math.floor(index / columns) * (CELL.height + GAP) + GAP,
        ...CELL,
      },
    }))
    const said = counted(widgets.length, 'work widget')
    await useWidgetStore.getState().updateMany(changes, `Arrange ${said}`)
    showOnDesk(
      activeTaskId,
      changes.map(({ patch }) => patch),
    )
    return done(`Arranged ${said}`)
  },

  async 'create-section'({ id, name, widgetIds }, { activeTaskId, resolvedIds }) {
    if (!activeTaskId) return refused('Open a desk first.')
    const widgets = await widgetsOf(activeTaskId)
    const wanted = new Set(widgetIds.map((one) => resolveRef(one, { resolvedIds })))
    const members = widgets.filter((widget) => !widget.archived && (wanted.has(widget.id) || wanted.has(widget.content || null)))
    if (!members.length) return refused('None of those objects are on this desk.')
    const bottoms = looseWidgets(widgets).map((widget) => {
      const { y, height } = drawnRect(widget, widgets)
      return y + height
    })
    const y = bottoms.length ? Math.max(...bottoms) + 40 : 80
    const used = widgets.filter(({ kind }) => kind === 'section').map(({ color }) => color)
    const { create, updateMany, bumpLayoutVersion } = useWidgetStore.getState()
    const section = await create({
      taskId: activeTaskId,
      kind: 'section',
      title: name,
      content: '',
      x: 80,
      y,
      ...sectionSizeFor(members, 'grid'),
      color: nextSectionColour(used),
      layout: 'grid',
    })
    await updateMany(
      members.map((member) => ({ id: member.id, patch: { parentSectionId: section.id, x: 0, y: 0 } })),
      `Put ${counted(members.length, 'work widget')} into a section`,
    )
    bumpLayoutVersion()
    resolvedIds.set(id, section.id)
    return done(`Created section "${name}" with ${counted(members.length, 'object')}`)
  },

  async 'link-widgets'({ sourceWidgetId, targetWidgetId, sourceLabel, targetLabel, wireType, verb }, { activeTaskId, resolvedIds }) {
    if (!activeTaskId) return refused('Open a desk first — links live on a canvas.')
    const widgets = await widgetsOf(activeTaskId)
    // A table and a document are known by the id of what they show.
    const find = (ref: string): Widget | undefined => {
      const id = resolveRef(ref, { resolvedIds }) ?? ref
      return widgets.find((widget) => widget.id === id) ?? widgets.find((widget) => widget.content === id)
    }
    const [source, target] = [find(sourceWidgetId), find(targetWidgetId)]
    if (!source || !target) return refused('One of the linked work widgets no longer exists (or was not created yet).')
    const wires = useWidgetLinkStore.getState()
    const link = await wires.create(source.id, target.id, activeTaskId, wireType)
    if (!link) return refused('Link already exists or was rejected by the server.')
    const patch = { ...(wireType && wireType !== link.type && { type: wireType }), ...(verb && { verb }) }
    if (Object.keys(patch).length) await wires.update(link.id, patch)
    return done(`Linked ${sourceLabel} → ${targetLabel}`)
  },
}
