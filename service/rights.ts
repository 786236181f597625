// Who may do what. Routes and frames name a thing and an action; nothing else in the service decides about access.
import type { Query } from './database.ts'

export type Action = 'read' | 'write' | 'share'
export type Thing = keyof typeof rights

const rights = {
  account: { self: ['read', 'write'] },
  org: { owner: ['read', 'write', 'share'], admin: ['read', 'write', 'share'], member: ['read', 'write'], guest: [] },
  desk: { owner: ['read', 'write', 'share'], edit: ['read', 'write'], view: ['read'] },
  document: { owner: ['read', 'write', 'share'] },
} satisfies Record<string, Record<string, Action[]>>

/** The role of account $2 in the thing $1, or no row. */
const roles: Record<Exclude<Thing, 'account'>, string> = {
  org: 'select role from members where org = $1 and account = $2',
  desk: 'select role from desk_people where root = $1 and account = $2',
  document: `select 'owner' as role from live_documents where id = $1 and owner = $2`,
}

export class Refusal extends Error {
  readonly status: number
  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

/** What an account may do with a thing; null for a stranger. */
export async function actionsOf(query: Query, account: string, thing: Thing, id: string): Promise<Action[] | null> {
  if (thing === 'account') return id === account ? rights.account.self : null
  const [found] = await query<{ role: string }>(roles[thing], [id, account])
  return found ? ((rights[thing] as Record<string, Action[]>)[found.role] ?? []) : null
}

export async function demand(query: Query, account: string, action: Action, thing: Thing, id: string): Promise<void> {
  const actions = await actionsOf(query, account, thing, id)
  // A stranger learns nothing, not even that the thing exists.
  if (!actions) throw new Refusal(404, 'There is nothing here for you.')
  if (!actions.includes(action)) throw new Refusal(403, 'You may not do this here.')
}
