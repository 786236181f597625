// Lets several people into a live document, one after the other. Who could not be let in is named.
import { inviteToLiveDoc, inviteToLiveDocByEmail, setLiveDocMemberRole } from '../../liveDocuments/index.ts'
import type { Permission, PickedPerson } from './people.ts'

/** `waits`: nobody has proved that address yet. */
interface Invited {
  fault: string | null
  waits?: boolean
}
async function inviteOne(token: string, liveId: string, person: PickedPerson, permission: Permission): Promise<Invited> {
  const { handle, email, name } = person
  const role = permission === 'view' ? 'viewer' : 'editor'
  const answer = handle
    ? await inviteToLiveDoc(token, liveId, handle, role)
    : await inviteToLiveDocByEmail(token, liveId, email ?? name, role)
  if (!answer.ok) return { fault: `${name} could not be invited: ${answer.error}` }
  // Whoever was let in before keeps the role they had.
  if (permission === 'edit' || !answer.accountId) return { fault: null, waits: !answer.accountId }
  const isSet = await setLiveDocMemberRole(token, liveId, answer.accountId, 'viewer')
  return { fault: isSet ? null : `${name} was invited, but can edit: "View only" could not be set.` }
}

/** `failed`: a sentence for each person with whom something went wrong. `waiting`: for whom the access waits, and who gets no mail. */
export async function inviteAll(
  token: string,
  liveId: string,
  people: readonly PickedPerson[],
  permission: Permission,
): Promise<{ failed: string[]; waiting: string[] }> {
  const failed: string[] = []
  const waiting: string[] = []
  for (const person of people) {
    const { fault, waits } = await inviteOne(token, liveId, person, permission)
    if (fault) failed.push(fault)
    if (waits) waiting.push(person.name)
  }
  return { failed, waiting }
}
