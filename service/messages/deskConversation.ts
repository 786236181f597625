// The conversation about a shared desk is that of all its people: nobody should write there without being read.
import type { Service } from '../context.ts'
import { conversationsOf } from './conversations.ts'

/** Whoever began it may have left since. One that somebody else began, and put the owner in, has people who are not among these. */
export const isAmong = (
  owner: string,
  people: string,
) => `(${owner} in (select account from conversation_people where conversation = c.id and accepted)
  and not exists (select from conversation_people p where p.conversation = c.id and p.account not in (${people})))`
export const isOfDesk = (root: string) => `exists (select from desk_people d where d.root = ${root}
  and (d.account = c.maker or d.role = 'owner' and ${isAmong('d.account', `select account from desk_people where root = ${root}`)}))`
const OF_DESK = `c.object = 'desk:' || $1 and c.org is null and ${isOfDesk('$1')}`

export async function joinDeskConversation(service: Service, root: string): Promise<void> {
  const { join, refresh } = conversationsOf(service)
  const [conversation] = await service.query<{ id: string }>(
    `select c.id from conversations c where ${OF_DESK} order by c.archived_at is not null, c.created_at limit 1`,
    [root],
  )
  if (!conversation) return
  const people = await service.query<{ account: string }>('select account from desk_people where root = $1', [root])
  const accounts = people.map(({ account }) => account)
  await join(conversation.id, accounts)
  refresh(accounts)
}

/** Before the person leaves the desk. One that they have begun stays that of the desk, and its owner looks after it. */
export async function leaveDeskConversation(service: Service, root: string, account: string): Promise<void> {
  await service.query(
    `update conversations c set maker = (select account from desk_people where root = $1 and role = 'owner') where c.maker = $2 and ${OF_DESK}`,
    [root, account],
  )
  await service.query(
    `delete from conversation_people p using conversations c where p.conversation = c.id and p.account = $2
       and c.object = 'desk:' || $1 and c.org is null`,
    [root, account],
  )
  // The others would go on counting on a reader who is gone.
  const people = await service.query<{ account: string }>('select account from desk_people where root = $1', [root])
  conversationsOf(service).refresh([...new Set([account, ...people.map((one) => one.account)])])
}
