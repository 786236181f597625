// The people a text names, without the user themselves.
import type { NamedPerson, PersonQuestion } from '../../../shared/workItems/capture.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { usePeopleStore } from '../lib/stores/people.ts'

function isMe({ id }: NamedPerson): boolean {
  const { account } = useAccountStore.getState()
  if (!account) return false
  const email = usePeopleStore.getState().people.find((person) => person.accountId === id)?.email
  return id === account.id || (!!email && email.toLowerCase() === account.email.toLowerCase())
}

/** One left of several candidates is the one that was meant. */
export function othersOf(people: readonly NamedPerson[], question: PersonQuestion | null) {
  const candidates = question?.candidates.filter((person) => !isMe(person)) ?? []
  const [only] = candidates
  return {
    people: [...people.filter((person) => !isMe(person)), ...(candidates.length === 1 && only ? [only] : [])],
    question: question && candidates.length > 1 ? { ...question, candidates } : null,
  }
}
