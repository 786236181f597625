// Lets several people into a live document, one after the other. Who could not be let in is named.
import { inviteToLiveDoc, inviteToLiveDocByEmail, setLiveDocMemberRole } from '../../liveDocuments/index.ts'
import type { Permission, PickedPerson } from './people.ts'

async function inviteOne(token: string, liveId: string, person: PickedPerson, permission: Permission): Promise<string | null> {
  const { handle, email, name } = person
  const role = permission === 'view' ? 'viewer' : 'editor'
  const answer = handle
    ? await inviteToLiveDoc(token, liveId, handle, role)
    : await inviteToLiveDocByEmail(token, liveId, email ?? name, role)
  if (!answer.ok) return `${name} could not be invited: ${answer.error}`
  // Whoever was let in before keeps the role they had.
  if (permission === 'edit' || !answer.accountId) return null
  const isSet = await setLiveDocMemberRole(token, liveId, answer.accountId, 'viewer')
  return isSet ? null : `${name} was invited, but can edit: "View only" could not be set.`
}

/** `failed`: a sentence for each person with whom something went wrong. */
export async function inviteAll(
  token: string,
  liveId: string,
  people: readonly PickedPerson[],
  permission: Permission,
): Promise<{ failed: string[] }> {
  const failed: string[] = []
  for (const person of people) {
    const sentence = await inviteOne(token, liveId, person, permission)
    if (sentence) failed.push(sentence)
  }
  return { failed }
}
