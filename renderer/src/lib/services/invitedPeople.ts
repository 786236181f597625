// Who belongs to a desk, a room or a document by its conversation, and whom the user writes with. Team chat tells it; others show it.
import type { OrgMember } from '../cloud/orgPeople.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import type { NamedPerson } from './personName.ts'

export interface InvitedPerson extends NamedPerson {
  accountId: string
}
type Invited = Readonly<Record<string, readonly InvitedPerson[]>>

const keyOf = (kind: string, id: string) => `${kind}:${id}`
const useStore = createWindowStore<{ invited: Invited; inTouch: readonly OrgMember[] }>(() => ({ invited: {}, inTouch: [] }))
const nobody: readonly InvitedPerson[] = []

export function tellInvitedPeople(list: readonly { kind: string; id: string; people: readonly InvitedPerson[] }[]): void {
  useStore.setState({ invited: Object.fromEntries(list.map(({ kind, id, people }) => [keyOf(kind, id), people])) })
}
export const useInvitedPeople = (kind: string, id: string): readonly InvitedPerson[] =>
  useStore((state) => state.invited[keyOf(kind, id)]) ?? nobody

export const tellPeopleInTouch = (inTouch: readonly OrgMember[]) => useStore.setState({ inTouch })
export const usePeopleInTouch = (): readonly OrgMember[] => useStore((state) => state.inTouch)
