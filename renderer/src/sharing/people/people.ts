// Whom somebody picks to share with, and how they are found.

import type { OrgMember } from '../../lib/cloud/orgPeople.ts'
import { personName } from '../../lib/services/personName.ts'

export type Permission = 'edit' | 'view'
export interface PickedPerson {
  accountId?: string
  handle?: string
  email?: string
  name: string
}
export type Invite = ({ accountId: string } | { email: string }) & { permission: Permission }

/** Who has access already. Addresses in lower case. */
export interface LeftOut {
  accounts: ReadonlySet<string>
  emails: ReadonlySet<string>
}
export const NOBODY_LEFT_OUT: LeftOut = { accounts: new Set(), emails: new Set() }

const MOST_MATCHES = 8
const WHOLE_ADDRESS = /^[^\s@<>,;:"]+@[^\s@<>,;:"]+\.[^\s@<>,;:"]+$/

export const nameOfMember = (member: OrgMember): string => personName(member) || member.email

export interface Findings {
  matches: OrgMember[]
  /** A whole address that belongs to nobody in the list. */
  address: string | null
  /** Somebody who has access already is meant. */
  isIn: boolean
}
export function findPeople(
  query: string,
  { people, picked, leftOut }: { people: readonly OrgMember[]; picked: readonly PickedPerson[]; leftOut: LeftOut },
): Findings {
  const wanted = query.trim().toLowerCase()
  const isFree = ({ accountId }: OrgMember) => !leftOut.accounts.has(accountId) && !picked.some((one) => one.accountId === accountId)
  const textOf = (member: OrgMember) => `${nameOfMember(member)} ${member.handle} ${member.email}`.toLowerCase()
  const found = people.filter((member) => textOf(member).includes(wanted))
  const matches = found.filter(isFree).slice(0, MOST_MATCHES)
  const isIn = wanted !== '' && (leftOut.emails.has(wanted) || found.some(({ accountId }) => leftOut.accounts.has(accountId)))
  const isKnown =
    leftOut.emails.has(wanted) ||
    picked.some(({ email }) => email?.toLowerCase() === wanted) ||
    people.some(({ email }) => email.toLowerCase() === wanted)
  return { matches, address: WHOLE_ADDRESS.test(wanted) && !isKnown ? wanted : null, isIn }
}

/** Several addresses at once, as a mail has them: those that are followed by a comma, semicolon or line are taken. */
export function takeAddresses(text: string): { addresses: string[]; rest: string } {
  const parts = text.split(/[,;\n]/)
  const rest = parts.pop() ?? ''
  const addresses = parts
    .flatMap((part) => /[^\s<>]+@[^\s<>]+/.exec(part)?.[0].toLowerCase() ?? [])
    .filter((part) => WHOLE_ADDRESS.test(part))
  return addresses.length ? { addresses: [...new Set(addresses)], rest: rest.trimStart() } : { addresses, rest: text }
}

export const pickMember = (member: OrgMember): PickedPerson => ({
  accountId: member.accountId,
  handle: member.handle,
  ...(member.email && { email: member.email }),
  name: nameOfMember(member),
})
export const pickAddress = (email: string): PickedPerson => ({ email, name: email })

export const inviteOf = ({ accountId, email, name }: PickedPerson, permission: Permission): Invite =>
  accountId ? { accountId, permission } : { email: email ?? name, permission }

export const countPeople = (count: number): string => (count === 1 ? '1 person' : `${count} people`)
