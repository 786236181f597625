// The wires of the desk that is open: directed links through which one widget feeds another.
import type { WidgetLink, WidgetLinkPatch, WireType } from '../../../../shared/records/widget.ts'
import { api } from '../api/index.ts'
import { scheduleChangeNotice } from '../storeKit/changeNotice.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { emitLinkAttrs, emitLinkCreate, emitLinkDelete } from '../storeKit/syncEmitter.ts'
import { currentStep, recordUndo } from '../undo/undo.ts'

interface Wires {
  links: WidgetLink[]
  loadingFor: string | null
  loadForTask(deskId: string): Promise<void>
  clear(): void
  /** The wire that is there when the two are wired already; null from a widget to itself. */
  create(sourceWidgetId: string, targetWidgetId: string, deskId: string, type?: WireType): Promise<WidgetLink | null>
  /** Wires that the core has made with widgets. */
  show(made: readonly WidgetLink[]): void
  update(id: string, patch: WidgetLinkPatch): Promise<void>
  remove(id: string): Promise<void>
}

export const useWidgetLinkStore = createWindowStore<Wires>((set, get) => {
  let shownDesk: string | null = null
  const find = (id: string) => get().links.find((link) => link.id === id)
  const drop = (id: string) => set(({ links }) => ({ links: links.filter((link) => link.id !== id) }))
  const put = (link: WidgetLink) => {
    if (link.taskId === shownDesk && !find(link.id)) set(({ links }) => ({ links: [...links, link] }))
  }
  const make = async (...given: Parameters<typeof api.widgetLinks.create>) => {
    const link = await api.widgetLinks.create(...given)
    if (!link) return null
    emitLinkCreate(link)
    scheduleChangeNotice()
    return link
  }
  const unmake = async ({ id, taskId }: WidgetLink) => {
    emitLinkDelete(id, taskId)
    drop(id)
    scheduleChangeNotice()
    await api.widgetLinks.delete(id)
  }
  const write = async (id: string, patch: WidgetLinkPatch) => {
    const link = find(id)
    if (link) {
      set(({ links }) => ({ links: links.map((one) => (one.id === id ? { ...one, ...patch } : one)) }))
      const { type, verb, enabled } = patch
      const shared = {
        ...(type !== undefined && { type }),
        ...(verb !== undefined && { verb }),
        ...(enabled !== undefined && { enabled }),
      }
      if (Object.keys(shared).length) emitLinkAttrs(id, link.taskId, shared)
    }
    const saved = await api.widgetLinks.update(id, patch)
    scheduleChangeNotice()
    if (saved) set(({ links }) => ({ links: links.map((one) => (one.id === id ? saved : one)) }))
  }
  return {
    links: [],
    loadingFor: null,
    async loadForTask(deskId) {
      shownDesk = deskId
      set({ loadingFor: deskId, links: [] })
      try {
        const links = await api.widgetLinks.listByTask(deskId)
        // A wire drawn while the list was on its way is newer than the list.
        if (get().loadingFor !== deskId) return
        const ids = new Set(links.map(({ id }) => id))
        set((state) => ({ links: [...links, ...state.links.filter(({ id }) => !ids.has(id))], loadingFor: null }))
      } catch (error) {
        if (get().loadingFor === deskId) set({ loadingFor: null })
        throw error
      }
    },
    clear() {
      shownDesk = null
      set({ links: [], loadingFor: null })
    },
    async create(source, target, deskId, type) {
      if (source === target) return null
      const made = await api.widgetLinks.create(source, target, deskId, type)
      if (!made || find(made.id)) return made
      emitLinkCreate(made)
      scheduleChangeNotice()
      put(made)
      let link = made
      recordUndo({
        label: 'Connect work widgets',
        undo: () => unmake(link),
        async redo() {
          // Somebody else may have drawn it since: theirs is the one that the next undo takes away.
          const again = await make(source, target, deskId, type, made.id)
          if (!again) return
          link = again
          put(again)
        },
      })
      return made
    },
    show(made) {
      for (const link of made) {
        emitLinkCreate(link)
        put(link)
      }
    },
    async update(id, patch) {
      const link = find(id)
      const step = currentStep()
      await write(id, patch)
      if (!link) return
      const { type, verb, enabled } = link
      const before: WidgetLinkPatch = Object.fromEntries(Object.entries({ type, verb, enabled }).filter(([key]) => key in patch))
      if (Object.entries(before).every(([key, value]) => patch[key as keyof WidgetLinkPatch] === value)) return
      // Where somebody else has drawn it since, theirs is there.
      const put = (wanted: WidgetLinkPatch) => async () => {
        const links = await api.widgetLinks.listByTask(link.taskId)
        const now = links.find((one) => one.sourceWidgetId === link.sourceWidgetId && one.targetWidgetId === link.targetWidgetId)
        await write(now?.id ?? id, wanted)
      }
      recordUndo({ label: 'Change a wire', step, undo: put(before), redo: put(patch) })
    },
    async remove(id) {
      const link = find(id)
      if (!link) return void (await api.widgetLinks.delete(id))
      await unmake(link)
      const { sourceWidgetId, targetWidgetId, taskId, type, verb, enabled } = link
      let current = link
      recordUndo({
        label: 'Unlink work widgets',
        async undo() {
          // Under its own id, by which the steps before this one know it.
          const again = await make(sourceWidgetId, targetWidgetId, taskId, type, id)
          if (!again) return
          current = (await api.widgetLinks.update(again.id, { verb, enabled })) ?? again
          put(current)
        },
        redo: () => unmake(current),
      })
    },
  }
})

Object.assign(globalThis, { __zvLinks: useWidgetLinkStore })
