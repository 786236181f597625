// Signing up, in and out, the second factor, preferences, and closing an account.
import type { Capabilities } from '../../shared/service/accounts.ts'
import type { Service } from '../context.ts'
import { type Routes, route } from '../http.ts'
import { email, json, maybe, orNull, text, wholeIn } from '../input.ts'
import { inboxOf } from '../messages/inbox.ts'
import { Refusal } from '../rights.ts'
import { hashToken } from '../secrets.ts'
import { type AccountRow, accountOf, accountsOf } from './accounts.ts'
import { admitByEmail } from './admission.ts'
import { closingOf } from './closing.ts'
import { codesOf } from './codes.ts'
import { exportAccount } from './export.ts'
import { secondFactorOf } from './secondFactor.ts'
import { sessionsOf } from './sessions.ts'

const MOST_PREFERENCE = 2 ** 20
const secret = text(1000)
const code = text(40)
const device = maybe(text())
const wrongCode = 'That code is not right, or has expired. Ask for a new one.'

export function routes(service: Service): Routes {
  const { query, limits } = service
  const accounts = accountsOf(service)
  const sessions = sessionsOf(service)
  const codes = codesOf(service)
  const secondFactor = secondFactorOf(service)
  const closing = closingOf(service)

  return {
    'POST /accounts/signup': route({
      takes: { email, password: secret, firstName: orNull(text(40)), lastName: orNull(text(40)), deviceId: device },
      needs: 'nobody',
      run: async ({ body, address }) => ({ ok: true, ...(await accounts.signUp(body, address)) }),
    }),
    'POST /accounts/login': route({
      takes: { email, password: secret, totp: maybe(code), deviceId: device },
      needs: 'nobody',
      run: async ({ body, address }) => {
        const { account, row } = await accounts.check(body, address)
        return { ok: true, sessionToken: await sessions.open(account, body.deviceId), account: accountOf(row) }
      },
    }),
    'POST /accounts/logout': route({
      needs: 'self',
      run: async ({ session }) => {
        await sessions.close(session)
        return { ok: true }
      },
    }),
    'GET /accounts/me': route({
      needs: 'self',
      run: async ({ account }) => ({ ok: true, account: accountOf(await accounts.byId(account)) }),
    }),
    'POST /accounts/profile': route({
      takes: { firstName: orNull(text(40)), lastName: orNull(text(40)) },
      needs: 'self',
      run: async ({ account, body: { firstName, lastName } }) => {
        const [row] = await query<AccountRow>(
          `update accounts set first_name = case when $2 then $3 else first_name end, last_name = case when $4 then $5 else last_name end
           where id = $1 returning *`,
          [account, firstName !== undefined, firstName?.trim() || null, lastName !== undefined, lastName?.trim() || null],
        )
        return { ok: true, account: accountOf(row as AccountRow) }
      },
    }),
    'GET /inbox': route({
      needs: 'self',
      run: async ({ account, search }) => ({ ok: true, items: await inboxOf(service, account, wholeIn(search, 'since') ?? 0) }),
    }),

    'POST /auth/verify-email': route({
      takes: { code },
      needs: 'self',
      run: async ({ account, body }) => {
        const { email: address, verified_at: verified } = await accounts.byId(account)
        if (verified) return { ok: true }
        if (!(await codes.isRight(account, 'verify', body.code))) throw new Refusal(400, wrongCode)
        await codes.forget(account, 'verify')
        await admitByEmail(service, account, address)
        return { ok: true }
      },
    }),
    'POST /auth/resend-verification': route({
      needs: 'self',
      run: async ({ account }) => {
        const { email: address, verified_at: verified } = await accounts.byId(account)
        await limits.attempt('email', address)
        if (!verified)
          await codes.send(account, address, 'verify').catch(() => {
            throw new Refusal(502, 'We could not send the code just now. Try again in a minute.')
          })
        return { ok: true }
      },
    }),
    // The code comes from a sign-in in the browser; its challenge binds it to the application that began it.
    'POST /auth/desktop': route({
      takes: { code: text(), codeVerifier: text() },
      needs: 'nobody',
      run: async ({ body, address }) => {
        await limits.attempt('address', address)
        const [found] = await query<{ account: string; challenge: string; ends: number }>(
          'delete from sign_in_codes where hash = $1 returning account, challenge, ends_at as ends',
          [hashToken(body.code)],
        )
        const isRight = found && found.ends > Date.now() && found.challenge === hashToken(body.codeVerifier).toString('base64url')
        if (!isRight) throw new Refusal(400, 'This sign-in has expired. Start again from OmbrixDesk.')
        await limits.forgive('address', address)
        const { email: mail, handle } = await accounts.byId(found.account)
        return { ok: true, sessionToken: await sessions.open(found.account), email: mail, handle }
      },
    }),

    'GET /account/2fa': route({ needs: 'self', run: async ({ account }) => ({ ok: true, ...(await secondFactor.state(account)) }) }),
    'POST /account/2fa/setup': route({
      needs: 'self',
      run: async ({ account }) => ({ ok: true, ...(await secondFactor.setUp(account, (await accounts.byId(account)).email)) }),
    }),
    'POST /account/2fa/enable': route({
      takes: { code },
      needs: 'self',
      run: async ({ account, body }) => {
        await limits.attempt('email', `2fa ${account}`)
        const recoveryCodes = await secondFactor.enable(account, body.code)
        await limits.forgive('email', `2fa ${account}`)
        return { ok: true, recoveryCodes }
      },
    }),
    'POST /account/2fa/disable': route({
      takes: { code },
      needs: 'self',
      run: async ({ account, body }) => {
        await limits.attempt('email', `2fa ${account}`)
        await secondFactor.disable(account, body.code)
        await limits.forgive('email', `2fa ${account}`)
        return { ok: true }
      },
    }),

    'GET /account/preferences/:key': route({
      needs: 'self',
      run: async ({ account, params }) => {
        const [kept] = await query<{ value: string }>('select value from preferences where account = $1 and key = $2', [
          account,
          params.key,
        ])
        return `{"ok":true,"value":${kept?.value ?? 'null'}}`
      },
    }),
    'PUT /account/preferences/:key': route({
      takes: { value: json },
      needs: 'self',
      run: async ({ account, params, body }) => {
        const value = JSON.stringify(body.value ?? null)
        if (value.length > MOST_PREFERENCE) throw new Refusal(413, 'This setting is too large to keep.')
        await query('insert into preferences values ($1, $2, $3) on conflict (account, key) do update set value = excluded.value', [
          account,
          text().read(params.key, 'key'),
          value,
        ])
        return { ok: true }
      },
    }),
    'GET /account/capabilities': route({
      needs: 'self',
      run: async ({ account, org }): Promise<Capabilities> => {
        const { verified_at: verified } = await accounts.byId(account)
        const [member] = await query<{ role: string }>('select role from members where org = $1 and account = $2', [org, account])
        return {
          ok: true,
          emailVerified: !!verified,
          orgRole: member?.role ?? null,
          account_privacy: true,
          consent_enforced: true,
          account_export: true,
          account_archive: true,
          account_archive_email: true,
        }
      },
    }),

    'GET /accounts/me/export': route({ needs: 'self', run: ({ account }) => exportAccount(service, account) }),
    'POST /accounts/me/close/email-code': route({
      needs: 'self',
      run: async ({ account }) => {
        await closing.mailCloseCode(account)
        return { ok: true }
      },
    }),
    'POST /accounts/me/close': route({
      takes: { confirm: text(), password: maybe(secret), emailCode: maybe(code), totp: maybe(code) },
      needs: 'self',
      run: async ({ account, body }) => ({ ok: true, ...(await closing.close(account, body)) }),
    }),
    'POST /accounts/restore/email-code': route({
      takes: { email },
      needs: 'nobody',
      run: async ({ body, address }) => {
        await closing.mailRestoreCode(body.email, address)
        return { ok: true }
      },
    }),
    'POST /accounts/restore': route({
      takes: { email, password: maybe(secret), emailCode: maybe(code), totp: maybe(code), deviceId: device },
      needs: 'nobody',
      run: async ({ body, address }) => ({ ok: true, ...(await closing.restore(body, address)) }),
    }),
  }
}
