// Links that show or copy one thing of a workspace to whoever knows their token.
import { isObject } from '../../shared/records/common.ts'
import type { ShareRecipient, ShareRecord } from '../../shared/service/sharing.ts'
import { accountsOf, nameOf } from '../accounts/accounts.ts'
import { perService } from '../context.ts'
import { wellFormed } from '../input.ts'
import { Refusal } from '../rights.ts'
import { hashToken } from '../secrets.ts'

interface LinkRow {
  maker: string | null
  kind: string
  snapshot: string
  from_handle: string
  scope: 'view' | 'copy'
  expires_at: number | null
  created_by: string | null
  created_at: number
}
export const TOKEN = /^[\w-]{16,128}$/
export const fileScope = (token: string) => `link:${hashToken(token).toString('base64url')}`
/** Of a desk, a room, a widget or a document, wherever the snapshot has it. */
export function titleIn(snapshot: unknown): string {
  const { title, task, folder, widget, document, file } = isObject(snapshot) ? snapshot : {}
  for (const one of [title, ...[task, folder, widget, document, file].map((part) => isObject(part) && (part.title ?? part.name))])
    if (typeof one === 'string' && one.trim()) return wellFormed(one.trim().slice(0, 300))
  return ''
}
const GONE = 'Share not found, expired, or revoked.'

export const linksOf = perService((service) => {
  const { query, mail, settings, files } = service
  const addressOf = (token: string) => `${settings.publicUrl}/share/${encodeURIComponent(token)}`
  const rowOf = async (token: string) => {
    const [row] = await query<LinkRow>('select * from links where token = $1 and (expires_at is null or expires_at > $2)', [
      hashToken(token),
      Date.now(),
    ])
    return row
  }

  return {
    addressOf,
    /** A link that is there already is changed by whoever made it. The very same may come again, since answers get lost. */
    async mint(
      { token, kind, snapshot, fromHandle, scope, expiresAt, createdBy, makerKey }: ShareRecord,
      account: string,
    ): Promise<string> {
      if (!TOKEN.test(token)) throw new Refusal(400, 'The token of a link has 16 to 128 letters, digits, "-" or "_".')
      const kept = await query(
        `insert into links values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11) on conflict (token) do update set kind = excluded.kind, title = excluded.title,
           snapshot = excluded.snapshot, from_handle = excluded.from_handle, scope = excluded.scope, expires_at = excluded.expires_at
         where links.maker = $2 or links.maker is null and (links.maker_key = $11
           or (links.kind, links.snapshot, links.from_handle, links.scope) = ($3, $4, $6, $7) and links.expires_at is not distinct from $8) returning 1`,
        [
          hashToken(token),
          account || null,
          kind,
          JSON.stringify(snapshot ?? null),
          titleIn(snapshot),
          fromHandle,
          scope,
          expiresAt,
          createdBy,
          Date.now(),
          makerKey && !account ? hashToken(makerKey) : null,
        ],
      )
      if (!kept.length) throw new Refusal(403, 'Only who made this link can change it.')
      return addressOf(token)
    },
    /** Of a link that was made without an account. */
    async isMadeWith(token: string, makerKey: string): Promise<boolean> {
      return (await query('select 1 from links where token = $1 and maker_key = $2', [hashToken(token), hashToken(makerKey)])).length > 0
    },
    async read(token: string): Promise<string> {
      const row = await rowOf(token)
      if (!row) throw new Refusal(404, GONE)
      const rest = {
        token,
        kind: row.kind,
        fromHandle: row.maker ? (await accountsOf(service).personOf(row.maker)).handle : 'anonymous',
        scope: row.scope,
        expiresAt: row.expires_at,
        createdAt: row.created_at,
      }
      return `{${JSON.stringify(rest).slice(1, -1)},"snapshot":${row.snapshot}}`
    },
    /** For the page in a browser. */
    async shown(token: string) {
      const row = await rowOf(token)
      if (!row) return null
      const maker = row.maker ? await accountsOf(service).personOf(row.maker) : null
      return {
        kind: row.kind,
        scope: row.scope,
        // Without an account anybody could say to be somebody else.
        from: maker ? nameOf(maker) : 'somebody without an account',
        at: row.created_at,
        snapshot: row.snapshot,
      }
    },
    async invite(token: string, email: string, account: string) {
      const row = await rowOf(token)
      if (!row) throw new Refusal(404, GONE)
      const from = await accountsOf(service).senderOf(account)
      await query('insert into link_people values ($1, $2, $3, $4) on conflict do nothing', [
        hashToken(token),
        email,
        service.secrets.seal(token),
        Date.now(),
      ])
      const text = `${from} shared something with you in OmbrixDesk.\n\nOpen it here, no account needed:\n${addressOf(token)}`
      const emailDelivered = await mail.send({ to: email, subject: `${from} shared something with you`, text }).catch((error) => {
        console.error('[mail]', error.message)
        return false
      })
      const joined = await accountsOf(service).byEmail(email, true)
      const recipient: ShareRecipient = joined
        ? { email, handle: joined.handle, accountId: joined.id, status: 'accepted' }
        : { email, status: 'invited' }
      return { recipient, emailDelivered }
    },
    async recipients(tokens: string[], account: string): Promise<Record<string, ShareRecipient[]>> {
      const rows = await query<{ token: Buffer; email: string; handle: string | null }>(
        `select l.token, p.email, a.handle from links l join link_people p on p.link = l.token
           left join accounts a on a.email = p.email and a.verified_at is not null and a.closed_at is null
         where l.token = any($1) and l.maker = $2 order by p.invited_at`,
        [tokens.map(hashToken), account],
      )
      return Object.fromEntries(
        tokens.map((token) => {
          const ofToken = rows.filter((row) => row.token.equals(hashToken(token)))
          return [
            token,
            ofToken.map(
              ({ email, handle }): ShareRecipient => ({ email, ...(handle ? { handle } : {}), status: handle ? 'accepted' : 'invited' }),
            ),
          ]
        }),
      )
    },
    async revoke(token: string): Promise<void> {
      await query('delete from links where token = $1', [hashToken(token)])
      await files.removeAll(fileScope(token))
    },
  }
})
