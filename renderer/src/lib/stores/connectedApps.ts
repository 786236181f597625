// The connected applications in the order in which the sidebar shows them.
import type { Result } from '../../../../shared/records/common.ts'
import type { ConnectedApp, ConnectedAppDraft, ConnectedAppPatch } from '../../../../shared/records/connectedApp.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface ConnectedApps {
  apps: ConnectedApp[]
  loaded: boolean
  refresh(): Promise<void>
  /** Fails with the core's message; nothing is added then. */
  create(draft: ConnectedAppDraft): Promise<ConnectedApp>
  update(id: string, patch: ConnectedAppPatch): Promise<void>
  remove(id: string): Promise<void>
  /** One place earlier (-1) or later (1). */
  move(id: string, by: 1 | -1): Promise<void>
  /** Counts one use. */
  touch(id: string): Promise<void>
  togglePinned(id: string): Promise<void>
  setNotifications(id: string, on: boolean): Promise<void>
  setVaultEntry(id: string, entryId: string | null): Promise<void>
  /** Starts the program or brings it to the front. */
  launchLocal(id: string): Promise<Result>
}

export const useConnectedAppStore = createWindowStore<ConnectedApps>((set, get) => {
  const patch = (changed: ConnectedApp | null) => {
    if (changed) set(({ apps }) => ({ apps: apps.map((app) => (app.id === changed.id ? changed : app)) }))
  }
  const update = async (id: string, fields: ConnectedAppPatch) => patch(await api.connectedApps.update(id, fields))
  return {
    apps: [],
    loaded: false,
    async refresh() {
      set({ apps: await api.connectedApps.list(), loaded: true })
    },
    async create(draft) {
      const app = await api.connectedApps.create(draft)
      set(({ apps }) => ({ apps: [...apps, app] }))
      return app
    },
    update,
    async remove(id) {
      if (!(await api.connectedApps.delete(id))) return
      set(({ apps }) => ({ apps: apps.filter((app) => app.id !== id) }))
      const { clearSession } = await import('../guests/clearSession.ts')
      await clearSession(id).catch((error: unknown) => console.warn('[connected-app] its data could not be cleared:', error))
    },
    async move(id, by) {
      const { apps } = get()
      const at = apps.findIndex((app) => app.id === id)
      const moved = apps[at]
      if (!moved || !apps[at + by]) return
      const next = apps.toSpliced(at, 1).toSpliced(at + by, 0, moved)
      set({ apps: next })
      await api.connectedApps.reorder(next.map((app) => app.id)).catch((error) => {
        set({ apps })
        throw error
      })
    },
    touch: async (id) => patch(await api.connectedApps.touch(id)),
    async togglePinned(id) {
      const app = get().apps.find((other) => other.id === id)
      if (app) await update(id, { pinned: !app.pinned })
    },
    setNotifications: (id, notifications) => update(id, { notifications }),
    setVaultEntry: (id, vaultEntryId) => update(id, { vaultEntryId }),
    async launchLocal(id) {
      const app = get().apps.find((other) => other.id === id)
      if (!app) return { ok: false, error: 'This app is no longer among your connected apps.' }
      const { appPath, bundleId, title } = app
      const answer = await api.localApp.launch({ appPath, bundleId, title })
      if (answer.ok) await get().touch(id)
      return answer
    },
  }
})
