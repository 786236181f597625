// Whom somebody can find by name: the people of the team, and those they write with or share a desk with.
import { useMemo } from 'react'
import type { OrgMember } from '../../lib/cloud/orgPeople.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useTeamPeople } from '../../lib/stores/people.ts'
import { useMessagingStore } from '../../messages/index.ts'

export function useKnownPeople(): { people: readonly OrgMember[]; inTeam: boolean } {
  const { people, inTeam } = useTeamPeople()
  const conversations = useMessagingStore((state) => state.conversations)
  const myId = useAccountStore(({ account }) => account?.id)
  const known = useMemo(() => {
    const byId = new Map(people.map((person) => [person.accountId, person]))
    // An address is given only to people who are in touch.
    for (const { members } of conversations)
      for (const { bot, hasClosed, name: _, ...member } of members)
        if (!bot && !hasClosed && member.email && member.accountId !== myId && !byId.has(member.accountId))
          byId.set(member.accountId, { ...member, role: 'member' })
    return [...byId.values()]
  }, [people, conversations, myId])
  return { people: known, inTeam }
}
