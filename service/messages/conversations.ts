// Conversations and their messages: who is in them, what they have not read, and what everybody is told.
import { randomUUID } from 'node:crypto'
import type { ChatProposal } from '../../shared/assistant/proposals.ts'
import type {
  ConversationKind,
  ConversationMember,
  MessageAttachment,
  TeamConversation,
  TeamMessage,
} from '../../shared/service/messages.ts'
import { emailFor, nameOf, PERSON } from '../accounts/accounts.ts'
import { perService } from '../context.ts'
import type { Query } from '../database.ts'
import { presenceOf } from '../people/presence.ts'
import { Refusal } from '../rights.ts'
import { frameText } from '../sockets.ts'

const MOST_MESSAGES = 2000
export const attachmentScope = (conversation: string) => `conversation:${conversation}`
/** `m` is the message. */
export const MESSAGE = `m.id, m.conversation as "conversationId", coalesce(m.author, '') as "fromAccount", m.body, m.attachment::json as attachment,
  m.parent as "parentId", (select count(*)::int from messages r where r.parent = m.id and r.deleted_at is null) as "replyCount",
  coalesce((select json_agg(json_build_object('emoji', emoji, 'accountIds', accounts) order by first) from (
    select emoji, json_agg(account order by at) as accounts, min(at) as first from reactions x where x.message = m.id group by emoji) r), '[]') as reactions,
  coalesce(m.proposals::json, '[]') as proposals, m.created_at as "createdAt", m.edited_at as "editedAt", m.deleted_at as "deletedAt"`

/** A regular expression for PostgreSQL. A longer handle that begins the same is another one; a full stop may end the sentence. */
export const mentionOf = (handle: string) => `@${handle.replace(/[.]/g, '\\.')}(?![.-]*[A-Za-z0-9_])`
export const AI_MEMBER = 'bot:ombri'

export interface Draft {
  text: string
  attachment?: MessageAttachment | null
  parentId?: string | undefined
  id?: string | undefined
  proposals?: ChatProposal[]
}
interface ConversationRow extends Omit<TeamConversation, 'members' | 'lastMessage' | 'lastMessageAt'> {
  createdAt: number
}

export const conversationsOf = perService((service) => {
  const { query, database, files, tell, bus } = service

  /** AI members stand in the conversations of organisations that have a key for them. */
  const botsOf = async (orgs: string[]) => {
    const rows = await query<{ org: string; id: string; handle: string; name: string }>(
      `select id as org, '${AI_MEMBER}' as id, 'ombri' as handle, 'Ombri' as name from orgs where id = any($1) and ai_key is not null
       union all select b.org, 'bot:' || b.id, b.handle, b.name from bots b join orgs o on o.id = b.org and o.ai_key is not null where b.org = any($1)`,
      [orgs],
    )
    return rows.map(({ org, id, handle, name }) => ({
      org,
      member: { accountId: id, handle, firstName: null, lastName: null, name, email: '', bot: true } satisfies ConversationMember,
    }))
  }
  async function membersOf(ids: string[], account: string) {
    // The other one of two people stays known by name when they have gone.
    const rows = await query<ConversationMember & { conversation: string; hasClosed: boolean }>(
      `select p.conversation, ${PERSON}, ${emailFor('$2')}, a.closed_at is not null as "hasClosed" from conversation_people p
         join accounts a on a.id = p.account join conversations c on c.id = p.conversation
       where p.conversation = any($1) and (a.closed_at is null or c.kind = 'dm') order by a.handle`,
      [ids, account],
    )
    const members = new Map<string, ConversationMember[]>(ids.map((id) => [id, []]))
    for (const { conversation, hasClosed, ...person } of rows)
      members.get(conversation)?.push({ ...person, name: nameOf(person), ...(hasClosed && { hasClosed }) })
    return members
  }
  const roomsOf = async (conversation: string) =>
    (await query<{ account: string }>('select account from conversation_people where conversation = $1', [conversation])).map(
      ({ account }) => `account:${account}`,
    )
  const one = async (id: string) => {
    const [message] = await query<TeamMessage>(`select ${MESSAGE} from messages m where m.id = $1`, [id])
    if (!message) throw new Refusal(404, 'This message is gone.')
    return message
  }

  const refresh = (accounts: string[]) =>
    bus().publish(
      accounts.map((account) => `account:${account}`),
      frameText('conversationsChanged', {}),
    )

  return {
    membersOf,
    roomsOf,
    one,
    /** A direct conversation has the name of the other one. */
    async titlesOf(ids: string[], account: string): Promise<Map<string, string>> {
      const [rows, members] = await Promise.all([
        query<{ id: string; title: string }>('select id, title from conversations where id = any($1)', [ids]),
        membersOf(ids, account),
      ])
      const others = (id: string) => (members.get(id) ?? []).filter(({ accountId }) => accountId !== account)
      return new Map(
        rows.map(({ id, title }) => [
          id,
          title ||
            others(id)
              .map(({ name }) => name)
              .join(', '),
        ]),
      )
    },
    async list(account: string): Promise<TeamConversation[]> {
      const [me] = await query<{ handle: string }>('select handle from accounts where id = $1', [account])
      const rows = await query<ConversationRow>(
        `select c.id, c.kind, c.title, c.org as "orgId", c.visibility,
           case when c.kind = 'object' then split_part(c.object, ':', 1) end as "objectKind",
           case when c.kind = 'object' then substr(c.object, strpos(c.object, ':') + 1) end as "objectId", p.level as "notifLevel", c.created_at as "createdAt", u.count as "unreadCount", u.mentioned,
           c.kind <> 'dm' and (c.maker = $1 or exists (select from members m where m.org = c.org and m.account = $1 and m.role in ('owner', 'admin'))) as "mayManage"
         from conversation_people p join conversations c on c.id = p.conversation,
           lateral (select count(*)::int as count, coalesce(bool_or(m.body ~* $2), false) as mentioned from messages m
             where m.conversation = c.id and m.created_at > p.read_at and m.author is distinct from $1 and m.deleted_at is null) u
         where p.account = $1 and c.archived_at is null`,
        [account, mentionOf(me?.handle ?? '')],
      )
      const ids = rows.map(({ id }) => id)
      const [members, bots, latest] = await Promise.all([
        membersOf(ids, account),
        botsOf(rows.flatMap(({ orgId }) => orgId ?? [])),
        query<TeamMessage>(
          `select ${MESSAGE} from unnest($1::text[]) as c(id), lateral (
             select * from messages m where m.conversation = c.id order by m.created_at desc limit 1) m`,
          [ids],
        ),
      ])
      const lastOf = new Map(latest.map((message) => [message.conversationId, message]))
      return rows
        .map(({ createdAt, ...row }): TeamConversation => {
          const people = members.get(row.id) ?? []
          const other = row.kind === 'dm' ? people.find(({ accountId }) => accountId !== account) : null
          const lastMessage = lastOf.get(row.id) ?? null
          const withBots = [...people, ...bots.filter(({ org }) => org === row.orgId).map(({ member }) => member)]
          return {
            ...row,
            title: other?.name ?? row.title,
            members: withBots,
            lastMessage,
            lastMessageAt: lastMessage?.createdAt ?? createdAt,
          }
        })
        .sort((first, second) => second.lastMessageAt - first.lastMessageAt)
    },

    messages: async (conversation: string, before = Number.MAX_SAFE_INTEGER, limit = MOST_MESSAGES): Promise<TeamMessage[]> =>
      (
        await query<TeamMessage>(
          `select ${MESSAGE} from messages m where m.conversation = $1 and m.parent is null and m.created_at < $2 order by m.created_at desc limit $3`,
          [conversation, before, Math.min(limit, MOST_MESSAGES)],
        )
      ).reverse(),
    thread: (conversation: string, parent: string) =>
      query<TeamMessage>(`select ${MESSAGE} from messages m where m.conversation = $1 and m.parent = $2 order by m.created_at`, [
        conversation,
        parent,
      ]),

    async send(
      conversation: string,
      author: string,
      { text, attachment, parentId, proposals, id = randomUUID() }: Draft,
    ): Promise<TeamMessage> {
      const [gone] = await query<{ handle: string; firstName: string | null; lastName: string | null }>(
        `select ${PERSON} from conversations c join conversation_people p on p.conversation = c.id join accounts a on a.id = p.account
         where c.id = $1 and c.kind = 'dm' and a.closed_at is not null`,
        [conversation],
      )
      if (gone) throw new Refusal(409, `${nameOf(gone)} has closed their account and gets no messages.`)
      const [above] = parentId
        ? await query<{ id: string }>('select coalesce(parent, id) as id from messages where id = $1 and conversation = $2', [
            parentId,
            conversation,
          ])
        : []
      if (parentId && !above) throw new Refusal(404, 'This thread is gone.')
      const kept = attachment && (await attached(conversation, attachment))
      if (!text && !kept) throw new Refusal(400, 'A message needs a text or a file.')
      const added = await query(
        `insert into messages (id, conversation, author, body, attachment, parent, created_at, proposals) values ($1, $2, $3, $4, $5, $6, $7, $8)
         on conflict (id) do nothing returning 1`,
        [
          id,
          conversation,
          author,
          text,
          kept && JSON.stringify(kept),
          above?.id ?? null,
          Date.now(),
          proposals && JSON.stringify(proposals),
        ],
      )
      const message = await one(id)
      if (!added.length) {
        // The answer was lost, and the same message came again.
        if (message.fromAccount !== author || message.conversationId !== conversation)
          throw new Refusal(409, 'Another message has this id.')
        return message
      }
      const accepted = await query(
        'update conversation_people set accepted = true where conversation = $1 and account = $2 and not accepted returning 1',
        [conversation, author],
      )
      tell(await roomsOf(conversation), 'message', { conversationId: conversation, message })
      if (accepted.length) service.inBackground('presence', presenceOf(service).meet(author))
      return message
    },
    async react(message: string, account: string, emoji: string, added: boolean) {
      const { conversationId } = await one(message)
      const changed = added
        ? await query('insert into reactions values ($1, $2, $3, $4) on conflict do nothing returning 1', [
            message,
            account,
            emoji,
            Date.now(),
          ])
        : await query('delete from reactions where message = $1 and account = $2 and emoji = $3 returning 1', [message, account, emoji])
      if (changed.length)
        tell(await roomsOf(conversationId), 'reaction', { conversationId, messageId: message, emoji, accountId: account, added })
    },
    async edit(message: string, text: string) {
      const editedAt = Date.now()
      const [row] = await query<{ conversation: string }>(
        'update messages set body = $2, edited_at = $3 where id = $1 and deleted_at is null returning conversation',
        [message, text, editedAt],
      )
      if (!row) throw new Refusal(404, 'This message is gone.')
      tell(await roomsOf(row.conversation), 'messageEdited', { conversationId: row.conversation, messageId: message, body: text, editedAt })
      return { body: text, editedAt }
    },
    async remove(message: string) {
      const before = await one(message)
      await query(
        `update messages set body = '', attachment = null, proposals = null, deleted_at = $2 where id = $1 and deleted_at is null`,
        [message, Date.now()],
      )
      if (before.attachment) await files.remove(attachmentScope(before.conversationId), before.attachment.id)
      tell(await roomsOf(before.conversationId), 'messageDeleted', { conversationId: before.conversationId, messageId: message })
    },
    async markRead(conversation: string, account: string) {
      const [before] = await query<{ unread: boolean }>(
        `select exists (select from messages m where m.conversation = $1 and m.created_at > p.read_at and m.author is distinct from $2) as unread
         from conversation_people p where conversation = $1 and account = $2`,
        [conversation, account],
      )
      await query(
        `update conversation_people set read_at = $3, caught_up_at = case when $4 then read_at else caught_up_at end
         where conversation = $1 and account = $2`,
        [conversation, account, Date.now(), before?.unread === true],
      )
      // The marks on the other devices of this person go too.
      if (before?.unread) refresh([account])
    },

    /** The conversation of two people, whoever of them began it. */
    async direct(account: string, other: string, accepted = false): Promise<string> {
      if (account === other) throw new Refusal(400, 'This is your own handle.')
      const object = `dm:${[account, other].sort().join(':')}`
      const id = await make({ kind: 'dm', title: '', org: null, maker: account, object })
      const known = accepted || (await query('select 1 from peers_of($1) where account = $2', [account, other])).length > 0
      await join(id, [account])
      await join(id, [other], known)
      if (accepted) await query('update conversation_people set accepted = true where conversation = $1', [id])
      return id
    },
    make,
    join,
    async leave(conversation: string, account: string) {
      await query('delete from conversation_people where conversation = $1 and account = $2', [conversation, account])
    },
    /** Somebody was let in or out: their list has changed, though nobody wrote. */
    refresh,
  }

  async function attached(conversation: string, given: MessageAttachment): Promise<MessageAttachment> {
    if (given.kind === 'share') return { ...given, sizeBytes: 0 }
    const file = await files.read(attachmentScope(conversation), given.id)
    if (!file) throw new Refusal(400, 'This file has not been sent.')
    return { ...given, name: file.name, mimeType: file.type, sizeBytes: file.size }
  }
  interface Made {
    kind: ConversationKind
    title: string
    org: string | null
    maker: string
    object: string | null
  }
  /** `find` is asked behind the lock: two people may begin one at the same moment. */
  async function make(made: Made, find?: (within: Query) => Promise<{ id: string } | undefined>): Promise<string> {
    return database.transaction(async (within) => {
      await within(`select pg_advisory_xact_lock(hashtext('conversation ' || $1))`, [made.object ?? randomUUID()])
      const known = (await find?.(within))?.id ?? (made.object && (made.org || made.kind === 'dm') ? await existing(within, made) : null)
      if (known) return known
      const id = randomUUID()
      await within('insert into conversations (id, kind, title, org, maker, object, created_at) values ($1, $2, $3, $4, $5, $6, $7)', [
        id,
        made.kind,
        made.title,
        made.org,
        made.maker,
        made.object,
        Date.now(),
      ])
      return id
    })
  }
  async function existing(within: Query, { kind, object, org }: Pick<Made, 'kind' | 'object' | 'org'>) {
    const [found] = await within<{ id: string }>(
      'select id from conversations where kind = $3 and object = $1 and org is not distinct from $2 and archived_at is null',
      [object, org, kind],
    )
    return found?.id ?? null
  }
  async function join(conversation: string, accounts: string[], accepted = true) {
    await query(
      `insert into conversation_people (conversation, account, accepted, read_at, caught_up_at)
       select $1, a.id, $3, $4, $4 from accounts a where a.id = any($2) and a.closed_at is null on conflict do nothing`,
      [conversation, accounts, accepted, Date.now()],
    )
  }
})
