// The people of the active organisation. The core gets the same list, so that captures and mentions find their names.
import { useEffect } from 'react'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { api } from '../api/index.ts'
import { fetchOrgMembers, type OrgMember } from '../cloud/orgPeople.ts'
import { onRealtime } from '../realtime/handlers.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { useAccountStore } from './account.ts'
import { onOrgSwitch, useOrgStore } from './organisations.ts'

interface PeopleState {
  people: OrgMember[]
  /** The list was asked for at least once. */
  attempted: boolean
  /** The organisation whose people these are. */
  loadedFor: string | null
  failed: boolean
  loading: boolean
  load(): Promise<void>
}

export const usePeopleStore = createWindowStore<PeopleState>((set, get) => {
  const take = (people: OrgMember[], loadedFor: string, failed = false) => {
    set({ people, loadedFor, failed, attempted: true, loading: false })
    api.people.setDirectory(people).catch(() => {})
  }
  let isAskedAgain = false
  return {
    people: [],
    attempted: false,
    loadedFor: null,
    failed: false,
    loading: false,
    async load() {
      if (get().loading) {
        isAskedAgain = true
        return
      }
      isAskedAgain = false
      const { sessionToken } = useAccountStore.getState()
      const { activeOrgId } = useOrgStore.getState()
      if (!sessionToken || isPersonalOrg(activeOrgId)) return take([], activeOrgId)
      set({ loading: true })
      const people = await fetchOrgMembers(sessionToken, activeOrgId).catch(() => null)
      const isCurrent = useOrgStore.getState().activeOrgId === activeOrgId && useAccountStore.getState().sessionToken === sessionToken
      if (isCurrent) take(people ?? [], activeOrgId, !people)
      else set({ loading: false })
      if (isAskedAgain || !isCurrent) await get().load()
    },
  }
})
onOrgSwitch(() => usePeopleStore.getState().load())
onRealtime('orgPeople', (orgId) => {
  if (orgId === usePeopleStore.getState().loadedFor) void usePeopleStore.getState().load()
})

/** The people of the team the user works in; loads them when they are first wanted. */
export function useTeamPeople() {
  const { people, loadedFor, failed, loading, load } = usePeopleStore()
  const activeOrgId = useOrgStore((state) => state.activeOrgId)
  const inTeam = !isPersonalOrg(activeOrgId)
  const ready = loadedFor === activeOrgId && !loading
  useEffect(() => {
    if (inTeam && !ready) void load()
  }, [inTeam, ready, load])
  return { people: ready ? people : [], inTeam, ready, failed: ready && failed, retry: load }
}
