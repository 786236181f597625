// The organisations of the account that are more than the personal one, and which of them is shown.
import { useCallback, useEffect, useState } from 'react'
import { isPersonalOrg } from '../../../shared/organisation.ts'
import { type ListedOrganisation, listOrganisations } from '../lib/cloud/accountService.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { usePeopleNews } from './usePeopleNews.ts'

export function useRealOrganisations() {
  const token = useAccountStore(({ sessionToken }) => sessionToken)
  const activeOrgId = useOrgStore((state) => state.activeOrgId)
  const [orgs, setOrgs] = useState<readonly ListedOrganisation[] | null>(null)
  const [failed, setFailed] = useState(false)
  const [chosen, choose] = useState<string | null>(null)
  const reload = useCallback(async () => {
    if (!token) return setOrgs(null)
    const listed = await listOrganisations(token).catch(() => null)
    setFailed(!listed)
    setOrgs((before) => listed?.filter((org) => !isPersonalOrg({ personal: false, ...org })) ?? before ?? [])
  }, [token])
  useEffect(() => void reload(), [reload])
  // Also when this person is the one who was let in or out.
  usePeopleNews(null, () => void reload())
  const org = orgs?.find(({ id }) => id === chosen) ?? orgs?.find(({ id }) => id === activeOrgId) ?? orgs?.[0] ?? null
  return { token, orgs: orgs ?? [], isLoaded: orgs !== null, failed, org, choose, reload }
}

export function greeting(now: number, account: { firstName?: string | null; name?: string; handle?: string } | null): string {
  const hour = new Date(now).getHours()
  const words = hour < 12 ? 'Good morning' : hour < 18 ? 'Good afternoon' : 'Good evening'
  const first = account?.firstName?.trim() || account?.name?.trim().split(/\s+/)[0] || account?.handle
  return first ? `${words}, ${first}` : words
}
