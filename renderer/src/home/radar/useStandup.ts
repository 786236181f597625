// The digest of the day. It is asked for once a day and account; after that the kept one is shown again.
import { useCallback, useEffect, useRef, useState } from 'react'
import type { StandupResult } from '../../../../bridge/families/ai.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { readAccountPreference, writeAccountPreference } from '../../lib/cloud/accountService.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useToday } from '../../lib/useToday.ts'
import { localDateKey } from './standup.ts'

type Scope = 'personal' | 'team'
export interface Standup extends Pick<StandupResult, 'narrative' | 'completed' | 'nextUp' | 'counts' | 'aiUsed' | 'needsApiKey'> {
  scope: Scope
  /** The local day it was made on. */
  lastRunDate: string
  /** The events it tells about lie between these two. They count on this device only, so the account keeps neither. */
  fromCursor: number
  cursor: number
}

const PREFERENCE = 'standup'
const keyFor = (accountId: string | undefined) => `zv.standup${accountId ? `.${accountId}` : ''}`

function readStandup(value: unknown): Standup | null {
  if (!isObject(value) || typeof value.narrative !== 'string' || !value.narrative || !Array.isArray(value.nextUp)) return null
  const count = (key: string) => (isObject(value.counts) && Number(value.counts[key])) || 0
  const cursorIn = (key: string) => (typeof value[key] === 'number' ? value[key] : -1)
  return {
    scope: value.scope === 'team' ? 'team' : 'personal',
    lastRunDate: String(value.lastRunDate),
    narrative: value.narrative,
    completed: (Array.isArray(value.completed) ? value.completed : []).filter(isObject) as unknown as Standup['completed'],
    nextUp: value.nextUp.filter((entry) => isObject(entry) && typeof entry.id === 'string') as Standup['nextUp'],
    counts: { completed: count('completed'), created: count('created'), updated: count('updated'), deleted: count('deleted') },
    aiUsed: value.aiUsed === true,
    needsApiKey: value.needsApiKey === true,
    fromCursor: cursorIn('fromCursor'),
    cursor: cursorIn('cursor'),
  }
}

function keptToday(accountId: string | undefined): Standup | null {
  const kept = readStandup(readStored(keyFor(accountId)))
  return kept?.lastRunDate === localDateKey() ? kept : null
}

async function fetchStandup(sinceCursor: number, wanted: Scope): Promise<Standup> {
  const { orgs, activeOrgId } = useOrgStore.getState()
  const isTeam = wanted === 'team' && !isPersonalOrg(activeOrgId) && orgs.some(({ id, personal }) => id === activeOrgId && !personal)
  const scope = isTeam ? 'team' : 'personal'
  const { narrative, completed, nextUp, counts, aiUsed, needsApiKey, fromCursor, toCursor } = await api.ai.standup({
    sinceCursor,
    scope,
    organisationId: isTeam ? activeOrgId : null,
  })
  return { narrative, completed, nextUp, counts, aiUsed, needsApiKey, fromCursor, cursor: toCursor, scope, lastRunDate: localDateKey() }
}

export function useStandup() {
  const accountId = useAccountStore(({ account }) => account?.id)
  const token = useAccountStore((state) => state.sessionToken)
  const [standup, setStandup] = useState(() => keptToday(accountId))
  const [loading, setLoading] = useState(standup === null)
  const [failed, setFailed] = useState(false)
  const latest = useRef(0)
  const today = useToday()

  const run = useCallback(async (work: () => Promise<Standup>) => {
    const own = ++latest.current
    setLoading(true)
    setFailed(false)
    try {
      const next = await work()
      if (own === latest.current) setStandup(next)
    } catch (error) {
      console.error('[standup] no digest', error)
      if (own === latest.current) setFailed(true)
    } finally {
      if (own === latest.current) setLoading(false)
    }
  }, [])

  const fetchAndKeep = useCallback(
    async (sinceCursor: number, scope: Scope) => {
      const next = await fetchStandup(sinceCursor, scope)
      writeStored(keyFor(accountId), next)
      const { fromCursor: _from, cursor: _cursor, ...shared } = next
      if (token) writeAccountPreference(token, PREFERENCE, shared).catch(() => {})
      return next
    },
    [accountId, token],
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever leaves the page open finds the digest of the new day there
  useEffect(() => {
    const ready = keptToday(accountId)
    if (ready) {
      setStandup(ready)
      return
    }
    void run(async () => {
      const here = readStandup(readStored(keyFor(accountId)))
      const there = token ? readStandup(await readAccountPreference(token, PREFERENCE).catch(() => null)) : null
      const cursor = here?.cursor ?? -1
      if (there?.lastRunDate === localDateKey()) return { ...there, fromCursor: cursor, cursor }
      return fetchAndKeep(cursor, (there ?? here)?.scope ?? 'personal')
    })
    return () => void latest.current++
  }, [accountId, token, run, fetchAndKeep, today])

  return {
    standup,
    loading,
    failed,
    refresh: () => run(() => fetchAndKeep(standup?.cursor ?? -1, standup?.scope ?? 'personal')),
    // Both digests tell about the same time, so the other one begins where the shown one began.
    switchScope: (scope: Scope) => run(() => fetchStandup(standup?.fromCursor ?? -1, scope)),
  }
}
