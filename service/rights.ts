// Who may do what. Routes and frames name a thing and an action; nothing else in the service decides about access.
import type { Query } from './database.ts'

export type Action = 'see' | 'read' | 'write' | 'share' | 'manage' | 'reach'
export type Thing = keyof typeof rights

const all: Action[] = ['see', 'read', 'write', 'share', 'manage']
const rights = {
  account: { self: ['read', 'write'] },
  /** Guests see who the members are, and nothing of the rows. */
  org: { owner: all, admin: all, member: ['see', 'read', 'write'], guest: ['see'] },
  desk: { owner: ['read', 'write', 'share'], edit: ['read', 'write'], view: ['read'] },
  document: { owner: ['read', 'write', 'share'], editor: ['read', 'write'], viewer: ['read'], member: ['read', 'write'] },
  comment: {
    owner: ['read', 'write', 'manage'],
    editor: ['read', 'write'],
    viewer: ['read'],
    member: ['read', 'write'],
    author: ['manage'],
  },
  conversation: { member: ['read', 'write'], manager: ['manage'] },
  /** Only who wrote it changes it; who looks after the conversation may take it away. */
  message: { member: ['read'], author: ['write', 'manage'], manager: ['manage'] },
  /** One made without an account is ended with its maker's key; an old one, which has none, by whoever knows its token. */
  link: { maker: ['write', 'share'], anyone: ['share'], reader: [] },
  usableDesk: { maker: ['write'] },
  liveDesk: { maker: ['write'] },
  hook: { maker: ['write'] },
  person: { peer: ['reach'] },
} satisfies Record<string, Record<string, Action[]>>

const documentRoles = `select case when d.owner = $2 then 'owner' else p.role end as role
     from live_documents d left join document_people p on p.document = d.id and p.account = $2
     where d.id = $1 and (d.owner = $2 or p.account is not null)
   union all select 'member' from live_documents d join members m on m.org = d.org where d.id = $1 and m.account = $2 and m.role <> 'guest'`
const conversationRoles = `select 'member' as role from conversation_people where conversation = $1 and account = $2
   union all select 'manager' from conversations c where c.id = $1 and c.kind <> 'dm' and (c.maker = $2 and exists (
       select from conversation_people p where p.conversation = c.id and p.account = $2)
     or exists (select from members m where m.org = c.org and m.account = $2 and m.role in ('owner', 'admin')))`
const ofToken = (table: string) => `select 'maker' as role from ${table} where token = sha256(convert_to($1, 'UTF8')) and maker = $2`
/** The roles of account $2 in the thing $1; no row for a stranger. Whoever has several may do what any of them may. */
const roles: Record<Exclude<Thing, 'account'>, string> = {
  org: 'select role from members where org = $1 and account = $2',
  desk: 'select role from desk_people where root = $1 and account = $2',
  document: documentRoles,
  comment: `with c as (select document, author from comments where id = $1)
     select r.role from c, lateral (${documentRoles.replaceAll('$1', 'c.document')}) r
     union all select 'author' from c where author = $2`,
  conversation: conversationRoles,
  message: `with m as (select conversation, author from messages where id = $1)
     select r.role from m, lateral (${conversationRoles.replaceAll('$1', 'm.conversation')}) r
     union all select 'author' from m where author = $2 and exists (
       select from conversation_people p where p.conversation = m.conversation and p.account = $2)`,
  link: `select case when maker = $2 or maker is null and maker_key is null then 'maker' when maker is null then 'anyone' else 'reader' end as role
     from links where token = sha256(convert_to($1, 'UTF8'))`,
  usableDesk: ofToken('usable_desks'),
  liveDesk: ofToken('live_desks'),
  hook: `select 'maker' as role from hooks where id = $1 and account = $2`,
  person: `select 'peer' as role from peers_of($2) where account = $1`,
}

export class Refusal extends Error {
  readonly status: number
  /** Further fields of the answer. */
  readonly more: object
  constructor(status: number, message: string, more: object = {}) {
    super(message)
    this.status = status
    this.more = more
  }
}

/** What an account may do with a thing; null for a stranger. */
export async function actionsOf(query: Query, account: string, thing: Thing, id: string): Promise<Action[] | null> {
  if (thing === 'account') return id === account ? rights.account.self : null
  const found = await query<{ role: string }>(roles[thing], [id, account])
  return found.length ? found.flatMap(({ role }) => (rights[thing] as Record<string, Action[]>)[role] ?? []) : null
}
export const may = async (query: Query, account: string, action: Action, thing: Thing, id: string): Promise<boolean> =>
  !!(await actionsOf(query, account, thing, id))?.includes(action)

export async function demand(query: Query, account: string, action: Action, thing: Thing, id: string): Promise<void> {
  const actions = await actionsOf(query, account, thing, id)
  // A stranger learns nothing, not even that the thing exists.
  if (!actions) throw new Refusal(404, 'There is nothing here for you.')
  if (!actions.includes(action)) throw new Refusal(403, 'You may not do this here.')
}
