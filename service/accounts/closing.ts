// Closing an account archives it for a year; then it is erased. Until then it can be restored.
import { type AccountErrorCode, accountErrorSentence } from '../../shared/service/accountErrors.ts'
import type { CloseFields, RestoreFields } from '../../shared/service/accounts.ts'
import { perService, type Service } from '../context.ts'
import type { Query } from '../database.ts'
import { conversationsOf } from '../messages/conversations.ts'
import { passToOrganisations } from '../orgs/heirs.ts'
import { orgsOf } from '../orgs/orgs.ts'
import { Refusal } from '../rights.ts'
import { isPassword } from '../secrets.ts'
import { type AccountRow, accountOf, accountsOf } from './accounts.ts'
import { codesOf } from './codes.ts'
import { secondFactorOf } from './secondFactor.ts'
import { sessionsOf } from './sessions.ts'

/** The application promises these twelve months before somebody closes. */
const KEPT_FOR = 365 * 86_400_000

export const refusal = (status: number, error: AccountErrorCode, more: object = {}) =>
  new Refusal(status, accountErrorSentence(error) ?? error, { error, ...more })

/** What others work on goes on under one of them. */
async function passOn(query: Query, account: string): Promise<string[]> {
  const ofOrganisations = await passToOrganisations(query, account)
  const documents = await query<{ title: string; name: string }>(
    `with heir as (select distinct on (d.id) d.id, p.account from live_documents d join document_people p on p.document = d.id
       join accounts a on a.id = p.account and a.closed_at is null
       where d.owner = $1 and p.role = 'editor' and p.account <> $1 order by d.id, a.created_at),
     passed as (update live_documents d set owner = heir.account, inherited = true from heir where d.id = heir.id returning d.id, d.title, d.owner),
     stays as (insert into document_people select id, $1, 'editor' from passed on conflict (document, account) do update set role = 'editor'),
     gone as (delete from document_people p using passed where p.document = passed.id and p.account = passed.owner)
     select passed.title, a.handle as name from passed join accounts a on a.id = passed.owner`,
    [account],
  )
  const desks = await query<{ root: string; heir: string }>(
    `select distinct on (d.root) d.root, p.account as heir from desk_people d join desk_people p on p.root = d.root and p.role = 'edit'
       join accounts a on a.id = p.account and a.closed_at is null
     where d.account = $1 and d.role = 'owner' order by d.root, p.since`,
    [account],
  )
  for (const { root, heir } of desks) {
    await query(`update desk_people set role = 'edit' where root = $1 and account = $2`, [root, account])
    await query(`update desk_people set role = 'owner', inherited = true where root = $1 and account = $2`, [root, heir])
  }
  const passedDesks = ofOrganisations.desks.length + desks.length
  return [
    ...[...ofOrganisations.documents, ...documents].map(
      ({ title, name }) => `The shared document “${title || 'Untitled'}” was passed to @${name}.`,
    ),
    ...(passedDesks
      ? [`${passedDesks === 1 ? 'One shared desk was' : `${passedDesks} shared desks were`} passed to somebody who works on it.`]
      : []),
  ]
}

export const closingOf = perService((service) => {
  const { query, database, limits } = service
  const codes = codesOf(service)
  const secondFactor = secondFactorOf(service)

  async function demandSecondFactor({ id, totp }: AccountRow, code: string | undefined) {
    if (!totp) return
    if (!code) throw refusal(401, 'totp_required', { twoFactorRequired: true })
    if (!(await secondFactor.isRight(id, code))) throw refusal(401, 'bad_totp', { twoFactorRequired: true })
  }
  const closedOf = async (email: string) => {
    const [row] = await query<AccountRow>(
      'select * from accounts where email = $1 and closed_at is not null order by closed_at desc limit 1',
      [email],
    )
    return row
  }
  const mailed = (sending: Promise<void>) =>
    sending.catch((error) => {
      console.error('[mail]', error.message)
      throw refusal(502, 'email_failed')
    })

  /** Those who write with them see that they have gone, or are back. */
  async function tellPeers(account: string) {
    const peers = await query<{ account: string }>(
      `select distinct o.account from conversation_people p join conversation_people o on o.conversation = p.conversation
       where p.account = $1 and o.account <> $1`,
      [account],
    )
    conversationsOf(service).refresh(peers.map((peer) => peer.account))
  }

  return {
    async mailCloseCode(account: string) {
      const { email } = await accountsOf(service).byId(account)
      await limits.attempt('email', email)
      await mailed(codes.send(account, email, 'close'))
    },

    async close(account: string, { confirm, password, emailCode, totp }: CloseFields) {
      if (confirm !== 'CLOSE') throw refusal(400, 'confirm_required')
      const row = await accountsOf(service).byId(account)
      await limits.attempt('email', row.email)
      if (password) {
        if (!(await isPassword(password, row.password))) throw refusal(401, 'bad_password')
      } else if (!emailCode) throw refusal(401, 'reauth_required')
      if (!password && !(await codes.isRight(account, 'close', emailCode ?? ''))) throw refusal(401, 'bad_email_code')
      await demandSecondFactor(row, totp)

      const closedAt = Date.now()
      const eraseAt = closedAt + KEPT_FOR
      const notRestorable = await database.transaction(async (within) => {
        const alone = await within(
          `select 1 from members m where m.account = $1 and m.role = 'owner'
             and not exists (select from members o join accounts a on a.id = o.account and a.closed_at is null
               where o.org = m.org and o.account <> $1 and o.role = 'owner')
             and exists (select from members o join accounts a on a.id = o.account and a.closed_at is null where o.org = m.org and o.account <> $1)`,
          [account],
        )
        if (alone.length) throw refusal(409, 'sole_owner')
        const passed = await passOn(within, account)
        const revoked = []
        for (const table of ['links', 'usable_desks', 'live_desks'])
          revoked.push(...(await within(`delete from ${table} where maker = $1 returning 1`, [account])))
        await within('update accounts set closed_at = $2, erase_at = $3 where id = $1', [account, closedAt, eraseAt])
        return [...(revoked.length ? ['Links you shared: they stay revoked.'] : []), ...passed]
      })
      await codes.forget(account, 'close')
      await sessionsOf(service).closeAll(account)
      for (const { org } of await query<{ org: string }>('select org from members where account = $1', [account]))
        await orgsOf(service).tellPeople(org)
      await tellPeers(account)
      const [held] = await query<{ items: number; files: number }>(
        `select (select count(*)::int from items where scope = 'acct:' || $1 and not deleted) as items,
           (select count(*)::int from files where scope = 'acct:' || $1) as files`,
        [account],
      )
      const list = [
        'Your account and its settings',
        `Your synced workspace: ${held?.items ?? 0} items, ${held?.files ?? 0} files`,
        'Your messages and comments',
      ]
      return { closed: true as const, closedAt, eraseAt, notRestorable, held: list }
    },

    /** Says the same whether or not there is such an account. */
    async mailRestoreCode(email: string, address: string) {
      await limits.attempt('address', address)
      await limits.attempt('email', email)
      const row = await closedOf(email)
      if (row) await mailed(codes.send(row.id, email, 'restore'))
    },

    async restore({ email, password, emailCode, totp, deviceId }: RestoreFields, address: string) {
      await limits.attempt('address', address)
      await limits.attempt('email', email)
      const row = await closedOf(email)
      const isProved = password
        ? await isPassword(password, row?.password)
        : !!row && !!emailCode && (await codes.isRight(row.id, 'restore', emailCode))
      if (!row || !isProved) throw refusal(401, 'invalid_credentials')
      await demandSecondFactor(row, totp)
      if (await accountsOf(service).byEmail(email)) throw refusal(409, 'email_in_use')
      const [open] = await query<AccountRow>('update accounts set closed_at = null, erase_at = null where id = $1 returning *', [row.id])
      await codes.forget(row.id, 'restore')
      const sessionToken = await sessionsOf(service).open(row.id, deviceId)
      await tellPeers(row.id)
      const notRestored = ['Links you had shared', 'Desks and documents that were passed to others']
      return { restored: true as const, sessionToken, account: accountOf(open as AccountRow), notRestored }
    },
  }
})

export async function eraseAccount({ query, files, database }: Service, account: string): Promise<void> {
  // Some closed before this was done at once.
  await database.transaction((within) => passToOrganisations(within, account))
  const owned = await query<{ id: string }>('select id from live_documents where owner = $1', [account])
  const desks = await query<{ root: string }>(`select root from desk_people where account = $1 and role = 'owner'`, [account])
  const orgs = await query<{ org: string }>(
    'select org from members m where account = $1 and not exists (select from members o where o.org = m.org and o.account <> $1)',
    [account],
  )
  const attachments = await query<{ scope: string; id: string }>(
    `select 'conversation:' || conversation as scope, attachment::json ->> 'id' as id from messages where author = $1 and attachment is not null`,
    [account],
  )
  const rooms = await query<{ id: string }>('select id from conversations where org = any($1)', [orgs.map(({ org }) => org)])
  const scopes = [`acct:${account}`, ...orgs.map(({ org }) => `org:${org}`), ...desks.map(({ root }) => `desk:${root}`)]
  for (const { scope, id } of attachments) await files.remove(scope, id)
  const others = [
    ...owned.map(({ id }) => `document:${id}`),
    ...rooms.map(({ id }) => `conversation:${id}`),
    ...orgs.map(({ org }) => `photo:${org}`),
  ]
  for (const scope of [...scopes, ...others]) await files.removeAll(scope)
  await database.transaction(async (within) => {
    await within(
      `update messages set body = '', attachment = null, deleted_at = coalesce(deleted_at, $2), author = null where author = $1`,
      [account, Date.now()],
    )
    await within('delete from items where scope = any($1)', [scopes])
    await within(`delete from operations where substring(partition from '^[a-z]+:(.*)$') = any($1)`, [scopes])
    await within('delete from orgs where id = any($1)', [orgs.map(({ org }) => org)])
    await within('delete from desk_people where root = any($1)', [desks.map(({ root }) => root)])
    await within('delete from accounts where id = $1', [account])
  })
}
