// People the workspace knows: the organisation's members as the window hands them over, and contacts.

export interface DirectoryPerson {
  accountId: string
  handle: string
  firstName: string | null
  lastName: string | null
  role: string
}

/** First and last name, or the handle when both are empty. */
export function personDisplayName(person: Pick<DirectoryPerson, 'handle' | 'firstName' | 'lastName'>): string {
  return [person.firstName, person.lastName].filter(Boolean).join(' ').trim() || person.handle
}

export interface AccountState {
  sessionToken: string | null
  skippedAt: number | null
  cachedEmail: string | null
}
