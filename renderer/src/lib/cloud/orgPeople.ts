// The members and groups of an organisation, as the account service knows them.
import { isObject } from '../../../../shared/records/common.ts'
import type { DirectoryPerson } from '../../../../shared/records/people.ts'
import { askAccountService } from './accountService.ts'

export interface OrgMember extends DirectoryPerson {
  email: string
}
export interface OrgGroup {
  id: string
  name: string
  memberCount: number
}

/**
 * Blank text counts as missing, so the `??` fallbacks below work for it too.
 */
const text = (value: unknown): string | null => (typeof value === 'string' && value.trim() ? value.trim() : null)
const orgPath = (orgId: string, rest = '') => `/orgs/${encodeURIComponent(orgId)}${rest}`

export async function fetchOrgMembers(token: string, orgId: string): Promise<OrgMember[]> {
  const answer = await askAccountService(token, orgPath(orgId))
  // Accepts `{ org, members }`, `{ org: { members } }` and `{ members }`; where both places have a
  // list, the outer one wins.
  const members = isObject(answer) ? (isObject(answer.org) ? (answer.members ?? answer.org.members) : answer.members) : null
  if (!Array.isArray(members)) throw new Error('The account service gave no list of people.')
  return members.flatMap((member): OrgMember[] => {
    const accountId = isObject(member) ? text(member.accountId) : null
    // Without an account id a member could not be addressed, so the entry is left out and the
    // others stay.
    if (!isObject(member) || !accountId) return []
    const email = text(member.email) ?? ''
    // A missing handle falls back to the email, which may be empty. A service that sends only
    // `name` gets the whole of it as `firstName`, with `lastName` null.
    return [
      {
        accountId,
        email,
        handle: text(member.handle) ?? email,
        firstName: text(member.firstName) ?? text(member.name),
        lastName: text(member.lastName),
        role: text(member.role) ?? 'member',
      },
    ]
  })
}

/**
 * An answer without a list gives no groups, where `fetchOrgMembers` throws. A refused request
 * throws in both.
 */
export async function listOrgGroups(token: string, orgId: string): Promise<OrgGroup[]> {
  const answer = await askAccountService(token, orgPath(orgId, '/groups'))
  const groups = Array.isArray(answer) ? answer : isObject(answer) ? answer.groups : null
  return (Array.isArray(groups) ? groups : []).flatMap((group) => {
    const id = isObject(group) ? text(group.id) : null
    // A count of "12" becomes 12; one that is no number becomes 0.
    return isObject(group) && id ? [{ id, name: text(group.name) ?? '', memberCount: Number(group.memberCount) || 0 }] : []
  })
}

/** The new group's id. */
export async function createOrgGroup(token: string, orgId: string, name: string): Promise<string | null> {
  // A refusal throws, so null means the request succeeded but its answer held no id.
  const answer = await askAccountService(token, orgPath(orgId, '/groups'), { method: 'POST', body: { name } })
  return isObject(answer) ? (text(answer.id) ?? (isObject(answer.group) ? text(answer.group.id) : null)) : null
}

export async function addToOrgGroup(token: string, orgId: string, groupId: string, handle: string): Promise<void> {
  // The person is named by handle here, not by account id.
  await askAccountService(token, orgPath(orgId, `/groups/${encodeURIComponent(groupId)}/members`), { method: 'POST', body: { handle } })
}
