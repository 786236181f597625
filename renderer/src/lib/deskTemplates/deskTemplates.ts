// The desk templates of the user, and how any template comes onto a desk.
import { collides } from '../../../../shared/placement/overlaps.ts'
import type { Rect, Spot } from '../../../../shared/placement/types.ts'
import type { Template, TemplateWidget } from '../../../../shared/records/desk.ts'
import { api } from '../api/index.ts'
import { chooseNewWidgetSpot } from '../deskGeometry/newWidget.ts'
import { looseObstacles } from '../deskGeometry/sections.ts'
import { boundsOf } from '../deskGeometry/view.ts'
import { flushPage } from '../link/flush.ts'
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
    // It keeps its documents as they are now: also what an editor has not handed over yet.
    await flushPage()
    const template = await api.templates.createFromTask(deskId, name, description, widgetIds)
    set(({ templates }) => ({ templates: [template, ...templates] }))
    return template
  },
  async remove(id) {
    await api.templates.delete(id)
    set(({ templates }) => ({ templates: templates.filter((template) => template.id !== id) }))
  },
}))

/** Widgets stand to each other as they do in the template. */
function placeTogether(given: readonly TemplateWidget[], spotOf: (bounds: Rect, own: readonly Rect[]) => Spot): readonly TemplateWidget[] {
  const standing = given.map((widget, at) => ({
    ...{ pinned: false, archived: false, parentSectionId: null, layout: null, ...widget },
    id: widget.id ?? String(at),
  }))
  const own = looseObstacles(standing)
  const bounds = boundsOf(own)
  if (!bounds) return given
  const { x, y } = spotOf(bounds, own)
  // What stands in a section comes along with it.
  const loose = new Set(own.map(({ id }) => id))
  return given.map((widget, at) =>
    loose.has(standing[at]?.id ?? '') ? { ...widget, x: widget.x + x - bounds.x, y: widget.y + y - bounds.y } : widget,
  )
}

/** What lies on the open desk stays in sight. */
function clearOfOthers(bounds: Rect, own: readonly Rect[]): Spot {
  const others = looseObstacles(useWidgetStore.getState().widgets)
  const isClear = own.every((one) => others.every((other) => !collides(one, other, 0)))
  return isClear ? bounds : chooseNewWidgetSpot(bounds.width, bounds.height)
}

const MARGIN = 60
/** A new desk opens at its upper left corner, and what was taken from far out on another would not be seen. */
const inSight = (at: number, room: number) => (at < 0 || at > room / 2 ? MARGIN : at)
const fromCorner = ({ x, y }: Rect): Spot => ({ x: inSight(x, innerWidth), y: inSight(y, innerHeight) })

type AppliedTemplate = Pick<Template, 'name' | 'widgets'> & Partial<Pick<Template, 'id'>>

/** One step to undo. Two desks from one template have nothing in common: each has tables and documents of its own. */
export async function applyDeskTemplate({ id, name, widgets }: AppliedTemplate, deskId: string): Promise<void> {
  if (!widgets.length) return
  const label = `Add template “${name}”`
  const { deskId: open, setActive } = useWidgetStore.getState()
  if (open !== deskId) return void (await copyOntoDesk(deskId, placeTogether(widgets, fromCorner), label, { templateId: id }))
  // Whoever does this is in the settings, which lie over the desk. It shows what has come.
  const [first] = await copyOntoDesk(deskId, placeTogether(widgets, clearOfOthers), label, { isWrittenNext: false, templateId: id })
  setActive(first?.id ?? null)
}
