// How a person is called.
export interface NamedPerson {
  firstName?: string | null
  lastName?: string | null
  name?: string | null
  handle?: string
  email?: string
}

/** First and last name, else the name, else the handle, else what stands before the "@". */
export const personName = ({ firstName, lastName, name, handle, email }: NamedPerson): string =>
  [firstName, lastName].filter(Boolean).join(' ') || name || handle || email?.split('@')[0] || ''

export const accountName = (account: NamedPerson): string => personName({ ...account, handle: undefined })
