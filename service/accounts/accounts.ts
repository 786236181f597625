// Accounts: signing up, logging in, and what others see of them.
import { randomUUID } from 'node:crypto'
import type { LogInFields, ServiceAccount, SignUpFields } from '../../shared/service/accounts.ts'
import type { Person } from '../../shared/service/people.ts'
import { perService } from '../context.ts'
import { Refusal } from '../rights.ts'
import { hashPassword, isPassword } from '../secrets.ts'
import { codesOf } from './codes.ts'
import { secondFactorOf } from './secondFactor.ts'
import { sessionsOf } from './sessions.ts'

export interface AccountRow {
  id: string
  email: string
  handle: string
  password: string | null
  first_name: string | null
  last_name: string | null
  verified_at: number | null
  totp: string | null
  closed_at: number | null
  erase_at: number | null
  created_at: number
}
export const nameOf = (person: { handle: string; firstName: string | null; lastName: string | null }) =>
  [person.firstName, person.lastName].filter(Boolean).join(' ') || person.handle
/** For queries that join `accounts a`. */
export const PERSON = `a.id as "accountId", a.handle, a.first_name as "firstName", a.last_name as "lastName"`
/** For queries that join `accounts a`: addresses go to those who are in touch, and whoever asks has the id `account`. */
export const emailFor = (account: string) =>
  `case when a.id = ${account} or a.id in (select account from peers_of(${account})) then a.email else '' end as email`

export const accountOf = (row: AccountRow): ServiceAccount => {
  const names = { handle: row.handle, firstName: row.first_name, lastName: row.last_name }
  return { id: row.id, email: row.email, ...names, name: nameOf(names), emailVerified: !!row.verified_at, createdAt: row.created_at }
}

export const accountsOf = perService((service) => {
  const { query, limits } = service
  const sessions = sessionsOf(service)
  const byId = async (id: string) => {
    const [row] = await query<AccountRow>('select * from accounts where id = $1', [id])
    if (!row) throw new Refusal(401, 'Sign in again.')
    return row
  }

  return {
    byId,
    async personOf(id: string): Promise<Person> {
      const { handle, first_name: firstName, last_name: lastName } = await byId(id)
      return { accountId: id, handle, firstName, lastName }
    },
    /** As mails to others name the account. A mail program makes a link of whatever looks like an address. */
    async senderOf(id: string): Promise<string> {
      const row = await byId(id)
      if (!row.verified_at) throw new Refusal(403, 'Confirm your own email address first. Then mails can be sent in your name.')
      return accountOf(row)
        .name.replace(/[:/@]+/g, ' ')
        .replace(/\.(?=\S)/g, '. ')
    },
    /** The open account of an address; with `verified` only when it has proved that the address is its own. */
    async byEmail(email: string, verified = false): Promise<AccountRow | undefined> {
      const [row] = await query<AccountRow>('select * from accounts where email = $1 and closed_at is null', [email])
      return verified && !row?.verified_at ? undefined : row
    },
    async byHandle(handle: string): Promise<AccountRow | undefined> {
      const [row] = await query<AccountRow>('select * from accounts where lower(handle) = lower($1) and closed_at is null', [
        handle.trim().replace(/^@/, ''),
      ])
      return row
    },

    async signUp({ email, password, firstName, lastName, deviceId }: SignUpFields, address: string) {
      if (password.length < 8) throw new Refusal(400, 'Choose a password of at least 8 characters.')
      await limits.attempt('address', address)
      const hash = await hashPassword(password)
      const base =
        email
          .split('@')[0]
          ?.replace(/[^a-z0-9._-]/g, '')
          .slice(0, 24)
          .padEnd(2, '0') ?? ''
      let account: AccountRow | undefined
      for (let tries = 0; !account && tries < 20; tries++) {
        const handle = tries ? `${base}${Math.floor(Math.random() * 10 ** Math.min(6, tries + 1))}` : base
        const rows = await query<AccountRow>(
          `insert into accounts (id, email, handle, password, first_name, last_name, created_at)
           values ($1, $2, $3, $4, $5, $6, $7) on conflict do nothing returning *`,
          [randomUUID(), email, handle, hash, firstName || null, lastName || null, Date.now()],
        )
        account = rows[0]
        const [taken] = account ? [] : await query('select 1 from accounts where email = $1 and closed_at is null', [email])
        if (taken) throw new Refusal(409, 'An account with this email address exists already.')
      }
      if (!account) throw new Error('No handle was free.')
      // The account is there whether or not the mail goes out; a new code can be asked for.
      service.inBackground('mail', codesOf(service).send(account.id, email, 'verify'))
      return { sessionToken: await sessions.open(account.id, deviceId), account: accountOf(account) }
    },

    /** Whose password, and second factor, these are. */
    async check({ email, password, totp }: LogInFields, address: string) {
      const counted = [
        ['address', address],
        ['signIn', `${email} ${address}`],
        ['account', email],
      ] as const
      for (const [kind, who] of counted) await limits.attempt(kind, who)
      const forgive = () => Promise.all(counted.map(([kind, who]) => limits.forgive(kind, who)))
      const [found] = await query<AccountRow>('select * from accounts where email = $1 order by closed_at desc nulls first limit 1', [
        email,
      ])
      if (!(await isPassword(password, found?.password)) || !found) throw new Refusal(401, 'Invalid email or password.')
      if (found.closed_at)
        throw new Refusal(403, 'This account is closed. You can restore it, with its data.', {
          code: 'account_archived',
          archived: { closedAt: found.closed_at, eraseAt: found.erase_at ?? 0 },
        })
      if (found.totp && !totp) {
        await forgive()
        throw new Refusal(401, 'Enter your authentication code.', { twoFactorRequired: true })
      }
      if (found.totp) {
        await limits.attempt('email', `2fa ${found.id}`)
        if (!(await secondFactorOf(service).isRight(found.id, totp ?? '')))
          throw new Refusal(401, 'That authentication code is not right, or has expired.', { twoFactorRequired: true })
        await limits.forgive('email', `2fa ${found.id}`)
      }
      await forgive()
      return { account: found.id, row: found }
    },
  }
})
