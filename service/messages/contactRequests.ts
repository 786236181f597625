// Somebody who asks to be in touch waits for an answer, and so do the desks that they share with the other one.
import { randomUUID } from 'node:crypto'
import type { Query } from '../database.ts'

/** `to` is null while nobody has proved that the address is theirs. */
export async function askToBeInTouch(query: Query, from: string, { to, email }: { to: string | null; email: string }): Promise<void> {
  await query('insert into contact_requests values ($1, $2, $3, $4, $5) on conflict (from_account, email) do update set at = excluded.at', [
    randomUUID(),
    from,
    to,
    email,
    Date.now(),
  ])
}

/** Whoever works on a desk with somebody, or answered them once, gets what they share at once. */
export async function areInTouch(query: Query, one: string, other: string): Promise<boolean> {
  const found = await query(
    `select 1 from peers_of($1) where account = $2
     union all select 1 from desk_people a join desk_people b on b.root = a.root where a.account = $1 and b.account = $2 limit 1`,
    [one, other],
  )
  return found.length > 0
}

/** For queries that join `contact_requests r`: the invitations, as `i`, that its answer decides about. */
export const DESKS_OF_REQUEST = `i.email = r.email
  and exists (select from desk_people o where o.root = i.root and o.role = 'owner' and o.account = r.from_account)`
