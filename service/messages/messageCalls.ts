// Calls about conversations and what is written in them.
import type { ActivityItem, MessageHit, TeamMessage } from '../../shared/service/messages.ts'
import { accountsOf } from '../accounts/accounts.ts'
import type { Service } from '../context.ts'
import type { Asked } from '../http.ts'
import { fields, maybe, oneOf, text, whole, words } from '../input.ts'
import { aiMembersOf } from './aiMembers.ts'
import { call, done, inConversation, message, messageId, ofMessage, read, write } from './call.ts'
import { conversationsOf, MESSAGE, mentionOf } from './conversations.ts'
import { inboxOf } from './inbox.ts'

const MINUTE = 60_000
const attachment = maybe(
  fields({
    kind: oneOf('image', 'video', 'voice', 'gif', 'file', 'share'),
    id: text(),
    name: text(400),
    mimeType: text(),
    sizeBytes: maybe(whole),
    durationMs: maybe(whole),
    label: maybe(text(400)),
  }),
)

export function messageCalls(service: Service) {
  const { query, secrets } = service
  const accounts = accountsOf(service)
  const conversations = conversationsOf(service)
  const aiMembers = aiMembersOf(service)

  async function hits(rows: TeamMessage[], account: string): Promise<MessageHit[]> {
    const ids = [...new Set(rows.map(({ conversationId }) => conversationId))]
    const [titles, members] = await Promise.all([conversations.titlesOf(ids, account), conversations.membersOf(ids, account)])
    return rows.map((message) => {
      const { conversationId, fromAccount } = message
      const from = members.get(conversationId)?.find(({ accountId }) => accountId === fromAccount)
      return { message, conversationId, conversationTitle: titles.get(conversationId) ?? '', fromName: from?.name ?? 'Someone' }
    })
  }
  async function activity({ account }: Asked<object>): Promise<ActivityItem[]> {
    const { handle } = await accounts.byId(account)
    const rows = await query<TeamMessage & { activity: ActivityItem['kind']; at: number }>(
      `select a.activity, a.at, ${MESSAGE} from (
         select 'mention' as activity, m.id, m.created_at as at from conversation_people p join messages m on m.conversation = p.conversation
           where p.account = $1 and m.author is distinct from $1 and m.body ~* $2 and m.created_at > $3
         union all select 'reply', r.id, r.created_at from messages m join messages r on r.parent = m.id
           where m.author = $1 and r.author is distinct from $1 and r.created_at > $3
         union all select 'reaction', m.id, x.at from messages m join reactions x on x.message = m.id where m.author = $1 and x.account <> $1 and x.at > $3
       ) a join messages m on m.id = a.id where m.deleted_at is null order by a.at desc limit 100`,
      [account, mentionOf(handle), Date.now() - 90 * 86_400_000],
    )
    const found = await hits(
      rows.map(({ activity: _, at: __, ...row }) => row),
      account,
    )
    return found.map((hit, index) => ({ ...hit, kind: rows[index]?.activity ?? 'mention', at: rows[index]?.at ?? 0 }))
  }

  return {
    listConversations: call({ takes: {}, needs: 'self', run: ({ account }) => conversations.list(account) }),
    inbox: call({ takes: {}, needs: 'self', run: async ({ account }) => ({ items: await inboxOf(service, account) }) }),
    startDirectMessage: call({
      takes: { handle: text(40) },
      needs: 'self',
      run: async ({ account, body }) => {
        const person = await accounts.byHandle(body.handle)
        return person ? conversations.direct(account, person.id) : null
      },
    }),
    messages: call({
      takes: { ...inConversation, before: maybe(whole), limit: maybe(whole) },
      needs: read,
      run: ({ body }) => conversations.messages(body.conversationId, body.before, body.limit),
    }),
    markRead: call({
      takes: inConversation,
      needs: read,
      run: ({ account, body }) => done(conversations.markRead(body.conversationId, account)),
    }),
    sendMessage: call({
      takes: { ...inConversation, text: text(40_000), attachment, parentId: maybe(messageId), id: maybe(text()) },
      needs: write,
      run: async ({ account, body }) => {
        const { conversationId: id, attachment: given, ...rest } = body
        const file = given && { ...given, sizeBytes: 0, durationMs: given.durationMs ?? 0, label: given.label ?? '' }
        const sent = await conversations.send(id, account, { ...rest, text: body.text.trim(), attachment: file ?? null })
        await aiMembers.listen(sent)
        return sent
      },
    }),
    addReaction: call({
      takes: { ...ofMessage, emoji: words(40) },
      needs: ['read', 'message', message],
      run: ({ account, body }) => done(conversations.react(body.messageId, account, body.emoji, true)),
    }),
    removeReaction: call({
      takes: { ...ofMessage, emoji: words(40) },
      needs: ['read', 'message', message],
      run: ({ account, body }) => done(conversations.react(body.messageId, account, body.emoji, false)),
    }),
    editMessage: call({
      takes: { ...ofMessage, text: words(40_000) },
      needs: ['write', 'message', message],
      run: ({ body }) => conversations.edit(body.messageId, body.text),
    }),
    deleteMessage: call({
      takes: ofMessage,
      needs: ['manage', 'message', message],
      run: ({ body }) => done(conversations.remove(body.messageId)),
    }),
    consumeProposal: call({
      takes: { ...ofMessage, proposalId: text() },
      needs: ['read', 'message', message],
      run: ({ body }) =>
        done(
          query(
            `update messages set proposals = (select coalesce(json_agg(p), '[]')::text from json_array_elements(proposals::json) p where p ->> 'id' <> $2)
             where id = $1 and proposals is not null`,
            [body.messageId, body.proposalId],
          ),
        ),
    }),
    thread: call({
      takes: { ...inConversation, parentId: messageId },
      needs: read,
      run: ({ body }) => conversations.thread(body.conversationId, body.parentId),
    }),
    search: call({
      takes: { query: words() },
      needs: 'self',
      run: async ({ account, body }) =>
        hits(
          await query<TeamMessage>(
            `select ${MESSAGE} from conversation_people p join messages m on m.conversation = p.conversation
             where p.account = $1 and m.deleted_at is null and m.body ilike $2 order by m.created_at desc limit 50`,
            [account, `%${body.query.replace(/[\\%_]/g, '\\$&')}%`],
          ),
          account,
        ),
    }),
    pins: call({
      takes: inConversation,
      needs: read,
      run: ({ body }) =>
        query<TeamMessage>(
          `select ${MESSAGE} from pins p join messages m on m.id = p.message where p.conversation = $1 and m.deleted_at is null order by p.at desc`,
          [body.conversationId],
        ),
    }),
    pin: call({
      takes: ofMessage,
      needs: write,
      run: ({ body }) =>
        done(
          query('insert into pins select conversation, id, $3 from messages where conversation = $1 and id = $2 on conflict do nothing', [
            body.conversationId,
            body.messageId,
            Date.now(),
          ]),
        ),
    }),
    unpin: call({
      takes: ofMessage,
      needs: write,
      run: ({ body }) => done(query('delete from pins where conversation = $1 and message = $2', [body.conversationId, body.messageId])),
    }),
    activity: call({ takes: {}, needs: 'self', run: activity }),
    notificationLevel: call({
      takes: { ...inConversation, level: oneOf('all', 'mentions', 'none') },
      needs: read,
      run: ({ account, body }) =>
        done(
          query('update conversation_people set level = $3 where conversation = $1 and account = $2', [
            body.conversationId,
            account,
            body.level,
          ]),
        ),
    }),
    attachmentAddress: call({
      takes: { ...inConversation, attachmentId: text() },
      needs: read,
      run: async ({ body }) => {
        const until = Date.now() + MINUTE
        const path = `/conversations/${encodeURIComponent(body.conversationId)}/attachments/${encodeURIComponent(body.attachmentId)}`
        return `${path}/open?until=${until}&sign=${secrets.sign(`${body.conversationId} ${body.attachmentId} ${until}`)}`
      },
    }),
  }
}
