// The desk templates of the user, and how any template comes onto a desk.
import { collides } from '../../../../shared/placement/overlaps.ts'
import type { Template, TemplateWidget } from '../../../../shared/records/desk.ts'
import { api } from '../api/index.ts'
import { chooseNewWidgetSpot } from '../deskGeometry/newWidget.ts'
import { looseObstacles } from '../deskGeometry/sections.ts'
import { boundsOf } from '../deskGeometry/view.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { copyOntoDesk } from '../stores/widgetCopies.ts'
import { useWidgetStore } from '../stores/widgets.ts'

interface DeskTemplateState {
  /** The user's own, newest first. */
  templates: Template[]
  loading: boolean
  error: string | null
  refresh(): Promise<void>
  /** All widgets of the desk when none are named. */
  saveFromTask(deskId: string, name: string, description?: string, widgetIds?: string[]): Promise<Template>
  remove(id: string): Promise<void>
}

export const useDeskTemplateStore = createWindowStore<DeskTemplateState>((set) => ({
  templates: [],
  loading: false,
  error: null,
  async refresh() {
    set({ loading: true })
    try {
      set({ templates: await api.templates.list(), error: null })
    } catch (error) {
      set({ error: error instanceof Error ? error.message : String(error) })
    } finally {
      set({ loading: false })
    }
  },
  async saveFromTask(deskId, name, description, widgetIds) {
    const template = await api.templates.createFromTask(deskId, name, description, widgetIds)
    set(({ templates }) => ({ templates: [template, ...templates] }))
    return template
  },
  async remove(id) {
    await api.templates.delete(id)
    set(({ templates }) => ({ templates: templates.filter((template) => template.id !== id) }))
  },
}))

/** What lies on the open desk stays in sight: the whole template goes where there is room, its widgets as they stand to each other. */
function clearOfOthers(given: readonly TemplateWidget[]): readonly TemplateWidget[] {
  const standing = given.map((widget, at) => ({
    ...{ pinned: false, archived: false, parentSectionId: null, layout: null, ...widget },
    id: widget.id ?? String(at),
  }))
  const own = looseObstacles(standing)
  const others = looseObstacles(useWidgetStore.getState().widgets)
  const bounds = boundsOf(own)
  if (!bounds || !own.some((one) => others.some((other) => collides(one, other, 0)))) return given
  const { x, y } = chooseNewWidgetSpot(bounds.width, bounds.height)
  // What stands in a section comes along with it.
  const loose = new Set(own.map(({ id }) => id))
  return given.map((widget, at) =>
    loose.has(standing[at]?.id ?? '') ? { ...widget, x: widget.x + x - bounds.x, y: widget.y + y - bounds.y } : widget,
  )
}

/** One step to undo. Two desks from one template have nothing in common: each has tables and documents of its own. */
export async function applyDeskTemplate({ name, widgets }: Pick<Template, 'name' | 'widgets'>, deskId: string): Promise<void> {
  if (!widgets.length) return
  const label = `Add template “${name}”`
  const { deskId: open, setActive } = useWidgetStore.getState()
  if (open !== deskId) return void (await copyOntoDesk(deskId, widgets, label))
  // Whoever does this is in the settings, which lie over the desk. It shows what has come.
  const [first] = await copyOntoDesk(deskId, clearOfOthers(widgets), label, { isWrittenNext: false })
  setActive(first?.id ?? null)
}
