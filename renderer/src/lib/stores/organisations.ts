// The organisations the user belongs to, the personal one first, and the one they work in.
import { api } from '../api/index.ts'
import { createWindowStore } from '../store/createWindowStore.ts'

export interface Organisation {
  id: string
  name: string
  personal: boolean
}
interface OrgState {
  orgs: Organisation[]
  activeOrgId: string
  load(): Promise<void>
  setActive(id: string): Promise<void>
}

export const useOrgStore = createWindowStore<OrgState>((set) => ({
  orgs: [{ id: 'personal', name: 'Personal', personal: true }],
  activeOrgId: 'personal',
  async load() {
    set({ activeOrgId: (await api.session.getActiveOrg()) || 'personal' })
  },
  async setActive(id) {
    await api.session.setActiveOrg(id)
    set({ activeOrgId: id })
  },
}))
