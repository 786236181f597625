// Who is signed in where. The token lies on the device, its hash here.
import { accountRoom, perService } from '../context.ts'
import { hashToken, newToken } from '../secrets.ts'
import { SIGNED_OUT } from '../sockets.ts'

const DAY = 86_400_000

export const sessionsOf = perService(({ query, bus }) => ({
  async open(account: string, device = ''): Promise<string> {
    const token = newToken(32)
    await query('insert into sessions values ($1, $2, $3, $4, $4)', [hashToken(token), account, device, Date.now()])
    return token
  },
  async whose(token: string): Promise<{ account: string; session: string } | null> {
    const hash = hashToken(token)
    const [found] = await query<{ account: string; seen: number }>('select account, seen_at as seen from sessions where token = $1', [hash])
    if (!found) return null
    if (Date.now() - found.seen > DAY) await query('update sessions set seen_at = $2 where token = $1', [hash, Date.now()])
    return { account: found.account, session: hash.toString('base64url') }
  },
  async close(session: string): Promise<void> {
    await query('delete from sessions where token = $1', [Buffer.from(session, 'base64url')])
    bus().publish(`session:${session}`, SIGNED_OUT)
  },
  async closeAll(account: string): Promise<void> {
    await query('delete from sessions where account = $1', [account])
    bus().publish(accountRoom(account), SIGNED_OUT)
  },
}))
