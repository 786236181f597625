// Calls about who is in a conversation: channels, members and contacts.
import type { ChannelListing } from '../../shared/service/messages.ts'
import { accountsOf } from '../accounts/accounts.ts'
import type { Service } from '../context.ts'
import type { Query } from '../database.ts'
import type { Asked } from '../http.ts'
import { email, listOf, maybe, oneOf, text, words } from '../input.ts'
import { presenceOf } from '../people/presence.ts'
import { actionsOf, demand, Refusal } from '../rights.ts'
import { deskPeopleOf, type Invitation } from '../sharing/deskPeople.ts'
import { call, done, inConversation, inOrg, manage, readOrg, write, writeOrg } from './call.ts'
import { askToBeInTouch, DESKS_OF_REQUEST } from './contactRequests.ts'
import { conversationsOf } from './conversations.ts'
import { isAmong, isOfDesk, joinDeskConversation } from './deskConversation.ts'

/** One that somebody began about a document of their own is none of those who later took its id. */
const OF_DOCUMENT = `exists (select from live_documents d where d.id = $5 and (d.owner = c.maker
  or ${isAmong('d.owner', 'select d.owner union select account from document_people where document = d.id')}
  or c.maker in (select account from document_people where document = d.id)))`

export function memberCalls(service: Service) {
  const { query, database, limits, mail } = service
  const accounts = accountsOf(service)
  const conversations = conversationsOf(service)
  const deskPeople = deskPeopleOf(service)

  /** The conversation about a desk or document. In an organisation it has one; elsewhere it is that of the people around the object. */
  async function objectChannel({
    account,
    body,
  }: Asked<{ objectKind: string; objectId: string; orgId?: string | undefined; memberIds: string[]; title: string }>) {
    const object = `${body.objectKind}:${body.objectId}`
    const orgId = body.orgId && body.orgId !== 'personal' ? body.orgId : null
    if (orgId) await demand(query, account, 'write', 'org', orgId)
    const thing = body.objectKind === 'document' ? 'document' : 'desk'
    const mayOpen = orgId ? true : !!(await actionsOf(query, account, thing, body.objectId))?.includes('read')
    // One that was put away with its desk comes back with it.
    const find = async (within: Query) => {
      const [found] = await within<{ id: string; archived: boolean }>(
        `select c.id, c.archived_at is not null as archived from conversations c where kind = 'object' and object = $1 and org is not distinct from $2
           and case when $3 then c.org is not null or ${thing === 'desk' ? isOfDesk('$5') : OF_DOCUMENT} else c.maker = $4 end
         order by c.archived_at is not null, created_at limit 1`,
        [object, orgId, mayOpen, account, body.objectId],
      )
      return found
    }
    const known = await find(query)
    if (known?.archived) await query('update conversations set archived_at = null where id = $1', [known.id])
    const id = known?.id ?? (await conversations.make({ kind: 'object', title: body.title, org: orgId, maker: account, object }, find))
    await conversations.join(id, [account])
    const allowed = await query<{ account: string }>(
      orgId
        ? 'select account from members where org = $2 and account = any($1)'
        : 'select account from peers_of($2) where account = any($1)',
      [body.memberIds, orgId ?? account],
    )
    const others = allowed.map((row) => row.account)
    await conversations.join(id, others)
    if (!known) conversations.refresh(others)
    if (!known && !orgId && mayOpen && thing === 'desk') await joinDeskConversation(service, body.objectId)
    return id
  }
  async function joinChannel({ account, body }: Asked<{ channelId: string }>) {
    const [channel] = await query<{ org: string | null }>(
      `select org from conversations where id = $1 and kind = 'space' and visibility = 'open' and archived_at is null`,
      [body.channelId],
    )
    await demand(query, account, 'read', 'org', channel?.org ?? '')
    await conversations.join(body.channelId, [account])
    conversations.refresh([account])
  }
  async function addMember({ body }: Asked<{ conversationId: string; handle: string }>) {
    const person = await accounts.byHandle(body.handle)
    const [row] = await query<{ org: string | null; kind: string }>('select org, kind from conversations where id = $1', [
      body.conversationId,
    ])
    if (!person) return { ok: false, error: 'No user with that handle.' }
    if (row?.kind === 'dm') return { ok: false, error: 'Make a channel to talk with several people.' }
    const [member] = row?.org ? await query('select 1 from members where org = $1 and account = $2', [row.org, person.id]) : [true]
    if (!member) return { ok: false, error: 'This person is not in the organisation.' }
    await conversations.join(body.conversationId, [person.id], !!row?.org)
    conversations.refresh([person.id])
    return { ok: true }
  }
  async function inviteContact({ account, body }: Asked<{ email: string }>) {
    const me = await accounts.byId(account)
    if (me.email === body.email) return { ok: false, error: 'This is your own address.' }
    limits.request(`mails of ${account}`, 0.05, 50)
    const person = await accounts.byEmail(body.email, true)
    const name = person ? '' : await accounts.senderOf(account)
    await askToBeInTouch(query, account, { to: person?.id ?? null, email: body.email })
    if (person) {
      conversations.refresh([person.id])
      return { ok: true, status: 'requested' as const }
    }
    await mail
      .send({
        to: body.email,
        subject: `${name} invites you to OmbrixDesk`,
        text: `${name} would like to write with you in OmbrixDesk. Sign up with this address, and their request waits for you.`,
      })
      .catch((error) => {
        console.error('[mail]', error.message)
        throw new Refusal(502, 'Could not send the invite.')
      })
    return { ok: true, status: 'invited' as const }
  }

  /** With it go the desks that waited for the answer: into the workspace, or away. */
  async function answerRequest(account: string, requestId: string, isWelcome: boolean): Promise<string | undefined> {
    const { from, desks } = await database.transaction(async (within) => {
      const desks = await within<Invitation>(
        `delete from desk_invitations i using contact_requests r where r.id = $1 and r.to_account = $2 and ${DESKS_OF_REQUEST} returning i.root, i.role`,
        [requestId, account],
      )
      const [request] = await within<{ from: string }>(
        'delete from contact_requests where id = $1 and to_account = $2 returning from_account as from',
        [requestId, account],
      )
      if (isWelcome) await deskPeople.letIn(within, account, desks)
      return { from: request?.from, desks }
    })
    if (isWelcome) await deskPeople.welcome(account, desks)
    return from
  }

  return {
    handleExists: call({ takes: { handle: text(40) }, needs: 'self', run: async ({ body }) => !!(await accounts.byHandle(body.handle)) }),
    browseChannels: call({
      takes: inOrg,
      needs: readOrg,
      run: ({ account, body }) =>
        query<ChannelListing>(
          `select * from (select c.id, c.title, (select count(*)::int from conversation_people p where p.conversation = c.id) as "memberCount",
             exists (select from conversation_people p where p.conversation = c.id and p.account = $2) as "isMember", c.visibility
           from conversations c where c.org = $1 and c.kind = 'space' and c.archived_at is null) c where visibility = 'open' or "isMember" order by title`,
          [body.orgId, account],
        ),
    }),
    createChannel: call({
      takes: { ...inOrg, name: words(80) },
      needs: writeOrg,
      run: async ({ account, body }) => {
        const title = body.name.replace(/^#/, '')
        const id = await conversations.make({ kind: 'space', title, org: body.orgId, maker: account, object: null })
        await conversations.join(id, [account])
        // For the other devices of this person.
        conversations.refresh([account])
        return id
      },
    }),
    joinChannel: call({ takes: { channelId: text() }, needs: 'self', run: (asked) => done(joinChannel(asked)) }),
    objectChannel: call({
      takes: { objectKind: words(40), objectId: words(), orgId: maybe(text()), memberIds: listOf(text(), 500), title: text(400) },
      needs: 'self',
      run: objectChannel,
    }),
    archiveObjectChannel: call({
      takes: { objectKind: words(40), objectId: words() },
      needs: 'self',
      run: ({ account, body }) =>
        done(
          query(
            `update conversations c set archived_at = $3 where kind = 'object' and object = $1 and archived_at is null
               and exists (select from conversation_people p where p.conversation = c.id and p.account = $2)`,
            [`${body.objectKind}:${body.objectId}`, account, Date.now()],
          ),
        ),
    }),
    addMember: call({ takes: { ...inConversation, handle: words(40) }, needs: write, run: addMember }),
    removeMember: call({
      takes: { ...inConversation, accountId: text() },
      needs: 'self',
      run: async ({ account, body }) => {
        // Everybody may leave.
        await demand(query, account, body.accountId === account ? 'read' : 'manage', 'conversation', body.conversationId)
        await presenceOf(service).part(body.accountId, () => conversations.leave(body.conversationId, body.accountId))
        conversations.refresh([body.accountId])
        return true as const
      },
    }),
    visibility: call({
      takes: { ...inConversation, visibility: oneOf('open', 'closed') },
      needs: manage,
      run: ({ body }) => done(query('update conversations set visibility = $2 where id = $1', [body.conversationId, body.visibility])),
    }),
    inviteContact: call({ takes: { email }, needs: 'self', run: inviteContact }),
    acceptContactRequest: call({
      takes: { requestId: text() },
      needs: 'self',
      run: async ({ account, body }) => {
        const from = await answerRequest(account, body.requestId, true)
        if (!from) throw new Refusal(404, 'This request has been taken back.')
        const conversation = await conversations.direct(from, account, true)
        // Whoever asked may be waiting for it.
        conversations.refresh([from])
        service.inBackground('presence', presenceOf(service).meet(account))
        return conversation
      },
    }),
    declineContactRequest: call({
      takes: { requestId: text() },
      needs: 'self',
      run: ({ account, body }) => done(answerRequest(account, body.requestId, false)),
    }),
  }
}
