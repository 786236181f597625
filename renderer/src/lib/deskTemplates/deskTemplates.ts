// The desk templates of the user, and how any template comes onto a desk.
import type { Template, TemplateWidget } from '../../../../shared/records/desk.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { useUndoStore } from '../undo/undo.ts'
import { copyTableForWidget } from '../widgetRemoval/specContent.ts'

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

export async function addTemplateWidget(taskId: string, { content, ...widget }: TemplateWidget): Promise<void> {
  // Two desks from one template must not write into the same table.
  await useWidgetStore.getState().create({ taskId, ...widget, content: await copyTableForWidget(widget.kind, content, taskId) })
}

/** One step to undo. A failure leaves what is on the desk already. */
export async function applyDeskTemplate(template: Pick<Template, 'name' | 'widgets'>, deskId: string): Promise<void> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    for (const widget of template.widgets) await addTemplateWidget(deskId, widget)
  } finally {
    endBatch(`Add template “${template.name}”`)
  }
}
