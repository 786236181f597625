// The desk templates of the user, and how any template comes onto a desk.
import type { Template } from '../../../../shared/records/desk.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { copyOntoDesk } from '../stores/widgetCopies.ts'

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

/** One step to undo. Two desks from one template have nothing in common: each has tables and documents of its own. */
export async function applyDeskTemplate({ name, widgets }: Pick<Template, 'name' | 'widgets'>, deskId: string): Promise<void> {
  if (widgets.length) await copyOntoDesk(deskId, widgets, `Add template “${name}”`)
}
