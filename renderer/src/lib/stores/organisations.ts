// The organisations the user belongs to, the personal one first, and the one they work in.
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { PERSONAL_ORG_ID } from '../../../../shared/records/common.ts'
import { api } from '../api/index.ts'
import { listOrganisations } from '../cloud/accountService.ts'
import { flushPage } from '../link/flush.ts'
import { showNotice } from '../notice/notices.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { forgetStored, readStored, writeStored } from '../storeKit/stored.ts'
import { whenState } from '../storeKit/whenState.ts'
import { useUndoStore } from '../undo/undo.ts'
import { useViewStore } from '../view/viewStore.ts'
import type { View } from '../view/views.ts'
import { useAccountStore } from './account.ts'
import { useConnectedAppStore } from './connectedApps.ts'
import { useNodeStore } from './nodes.ts'

export interface Organisation {
  id: string
  name: string
  personal: boolean
  role?: string
  memberCount?: number
}
interface OrgState {
  orgs: Organisation[]
  activeOrgId: string
  /** The session whose organisations these are, once they have been read. */
  listedFor: string | null
  load(): Promise<void>
  setActive(id: string): Promise<void>
}

const personal: Organisation = { id: PERSONAL_ORG_ID, name: 'Personal', personal: true }
/** The one that was left by signing out, which each start does: the next session goes on there. */
const LEFT = 'zv.organisation.left'
const reloaders = new Set<() => unknown>()

/** For stores whose records belong to an organisation: called when the user has changed to another one. */
export function onOrgSwitch(reload: () => unknown): () => void {
  reloaders.add(reload)
  return () => reloaders.delete(reload)
}
onOrgSwitch(() => useNodeStore.getState().refresh())
onOrgSwitch(() => useConnectedAppStore.getState().refresh())

/** Such a screen shows something of the organisation that was left. */
const namesAnObject = ({ kind, ...parameters }: View) => kind !== 'mdext' && Object.keys(parameters).some((name) => name !== 'app')

export const useOrgStore = createWindowStore<OrgState>((set, get) => {
  let known = false
  return {
    orgs: [personal],
    activeOrgId: PERSONAL_ORG_ID,
    listedFor: null,
    async load() {
      if (!known) set({ activeOrgId: (await api.session.getActiveOrg()) || PERSONAL_ORG_ID })
      known = true
      const { sessionToken } = useAccountStore.getState()
      if (!sessionToken) {
        set({ orgs: [personal], listedFor: null })
        if (!isPersonalOrg(get().activeOrgId)) writeStored(LEFT, get().activeOrgId)
        // Without an account there is nobody whose organisation it could be.
        return get().setActive(PERSONAL_ORG_ID)
      }
      const listed = await listOrganisations(sessionToken).catch(() => null)
      if (!listed || useAccountStore.getState().sessionToken !== sessionToken) return
      // Guests see who the members are; the desks, documents and files of the organisation are not theirs.
      const others = listed.filter((org) => !isPersonalOrg({ personal: false, ...org }) && org.role !== 'guest')
      const left = get().orgs.find(({ id }) => id === get().activeOrgId)
      const shown = others.map(({ id, name, role, memberCount }) => ({ id, name, personal: false, role, memberCount }))
      set({ orgs: [personal, ...shown], listedFor: sessionToken })
      const { activeOrgId, setActive } = get()
      const before = readStored(LEFT)
      forgetStored(LEFT)
      const back = isPersonalOrg(activeOrgId) && others.find((org) => org.id === before)
      if (back) return setActive(back.id)
      if (isPersonalOrg(activeOrgId) || others.some((org) => org.id === activeOrgId)) return
      await setActive(PERSONAL_ORG_ID)
      if (left) showNotice({ text: `The workspace of ${left.name} is no longer open to you. This is your own one.`, icon: 'group_off' })
    },
    async setActive(id) {
      if (id === get().activeOrgId) return
      // What is typed and not yet saved belongs to the organisation that is left.
      await flushPage()
      await api.session.setActiveOrg(id)
      set({ activeOrgId: id })
      useNodeStore.getState().setActive(null)
      useUndoStore.getState().clear()
      const { view, goHome } = useViewStore.getState()
      if (namesAnObject(view)) goHome()
      await Promise.allSettled([...reloaders].map(async (reload) => reload()))
    },
  }
})

/** For what began in an organisation and belongs there: whoever has opened another one meanwhile comes back first. */
export const whenActive = (orgId: string): Promise<void> => whenState(useOrgStore, ({ activeOrgId }) => activeOrgId === orgId)
