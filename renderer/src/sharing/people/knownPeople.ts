// Whom somebody can find by name: the people of the team, and those they write with or share a desk with.
import { useMemo } from 'react'
import type { OrgMember } from '../../lib/cloud/orgPeople.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useTeamPeople } from '../../lib/stores/people.ts'
import { peopleInTouch, useMessagingStore } from '../../messages/index.ts'

export function useKnownPeople(): { people: readonly OrgMember[]; inTeam: boolean } {
  const { people, inTeam } = useTeamPeople()
  const conversations = useMessagingStore((state) => state.conversations)
  const myId = useAccountStore(({ account }) => account?.id)
  const known = useMemo(() => {
    const team = new Set(people.map(({ accountId }) => accountId))
    return [...people, ...peopleInTouch(conversations, myId).filter(({ accountId }) => !team.has(accountId))]
  }, [people, conversations, myId])
  return { people: known, inTeam }
}
