// The mail domain of the open organisation: whoever is invited from elsewhere is asked about first.
import { useEffect, useState } from 'react'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { cloudRequest } from '../../lib/cloud/accountService.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'

export function useInviteDomain(): string | null {
  const session = useAccountStore((state) => state.sessionToken)
  const orgId = useOrgStore((state) => state.activeOrgId)
  const [domain, setDomain] = useState<string | null>(null)
  useEffect(() => {
    setDomain(null)
    if (!session || isPersonalOrg(orgId)) return
    let isOver = false
    const read = async () => {
      const { json } = await cloudRequest('GET', `/orgs/${encodeURIComponent(orgId)}`, session)
      const org = isObject(json?.org) ? json.org : json
      if (!isOver && typeof org?.domain === 'string' && org.domain) setDomain(org.domain)
    }
    void read()
    return () => {
      isOver = true
    }
  }, [session, orgId])
  return domain
}
