// The people of an organisation as the service knows them, with what is known of them this moment.
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { MapPerson, PeopleMapData } from '../../../shared/service/orgs.ts'
import type { PresencePeer, PresenceStatus } from '../../../shared/service/people.ts'
import { loadPeopleMap } from '../lib/cloud/organisations.ts'
import { personName } from '../lib/services/personName.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { usePresenceStore } from '../lib/stores/presence.ts'
import { usePeopleNews } from './usePeopleNews.ts'

export interface LivePerson extends MapPerson {
  isSelf: boolean
  liveStatus: PresenceStatus
  liveWorkingOn: string | null
}
export interface LivePeople extends Omit<PeopleMapData, 'people'> {
  people: readonly LivePerson[]
}

export const nameOf = (person: Pick<MapPerson, 'firstName' | 'lastName' | 'handle'>): string => personName(person) || person.handle

interface Me {
  id: string | undefined
  status: PresenceStatus
  workingOn: string | null
}
export function withPresence(data: PeopleMapData, me: Me, peers: Readonly<Record<string, PresencePeer>>): LivePeople {
  const people = data.people.map((person): LivePerson => {
    if (person.accountId === me.id) return { ...person, isSelf: true, liveStatus: me.status, liveWorkingOn: me.workingOn }
    const peer = peers[person.accountId]
    return { ...person, isSelf: false, liveStatus: peer?.status ?? 'offline', liveWorkingOn: peer?.workingOn ?? null }
  })
  return { ...data, people }
}

export function usePeopleMapData(orgId: string | null) {
  const token = useAccountStore(({ sessionToken }) => sessionToken)
  const myId = useAccountStore(({ account }) => account?.id)
  const { peers, myStatus, myWorkingOn } = usePresenceStore()
  const [data, setData] = useState<PeopleMapData | null>(null)
  const [loading, setLoading] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const newest = useRef(0)

  const refresh = useCallback(async () => {
    const own = ++newest.current
    if (!token || !orgId) return setData(null)
    setLoading(true)
    setError(null)
    const read = await loadPeopleMap(token, orgId)
    // Another organisation was chosen meanwhile.
    if (newest.current !== own) return
    if (!read) setError('Could not load the People Map.')
    setData(read)
    setLoading(false)
  }, [token, orgId])
  useEffect(() => {
    void refresh()
    return () => {
      newest.current++
    }
  }, [refresh])

  usePeopleNews(orgId, () => {
    if (!token || !orgId || !data) return
    const own = ++newest.current
    void loadPeopleMap(token, orgId).then((read) => {
      if (read && newest.current === own) setData(read)
    })
  })

  const live = useMemo(
    () => data && withPresence(data, { id: myId, status: myStatus, workingOn: myWorkingOn }, peers),
    [data, myId, myStatus, myWorkingOn, peers],
  )
  return { data: live, loading, error, refresh }
}

const ORDER: readonly PresenceStatus[] = ['online', 'focus', 'busy', 'away', 'offline']
export const byStatusAndName = (one: LivePerson, other: LivePerson): number =>
  ORDER.indexOf(one.liveStatus) - ORDER.indexOf(other.liveStatus) || nameOf(one).localeCompare(nameOf(other))
