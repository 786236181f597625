import { useMemo } from 'react'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { personName } from '../../lib/services/personName.ts'
import { useTeamPeople } from '../../lib/stores/people.ts'

/** A document of an organisation is open to all of its people, also those whom the document itself does not name. */
export function useTeamMembers(meta: LiveDocMeta): LiveDocMeta {
  const { people } = useTeamPeople()
  return useMemo(() => {
    if (!meta.orgId) return meta
    const known = new Set(meta.members.map(({ accountId }) => accountId))
    const others = people.filter(({ accountId }) => !known.has(accountId))
    const members = others.map((person) => ({
      accountId: person.accountId,
      handle: person.handle,
      name: personName(person),
      email: person.email,
      role: 'editor' as const,
    }))
    return { ...meta, members: [...meta.members, ...members] }
  }, [meta, people])
}
