// Pairs people who want company while they work. Each learns of the other a made-up handle and nothing else.
import { randomUUID } from 'node:crypto'
import { type WebSocket, WebSocketServer } from 'ws'
import type { DoubleAnswer } from '../../shared/service/people.ts'
import { sessionsOf } from '../accounts/sessions.ts'
import { perService } from '../context.ts'
import { maybe, oneOf, readFields, text, words } from '../input.ts'
import { newToken } from '../secrets.ts'

const SILENT = 90_000
/** Who has not said by then who they are only takes up room. */
const UNKNOWN_MS = 10_000
const HANDLE = /^[A-Za-z]{3,40}$/
const announcement = {
  mode: oneOf('silent', 'greetings', 'light', 'open'),
  workingOn: maybe(text(200)),
  handle: text(40),
  token: text(400),
}

interface Waiting {
  id: string
  account: string
  working_on: string | null
  handle: string
  since: number
}
const roomOf = (id: string) => `double:${id}`

export const matcherOf = perService((service) => {
  const { query, database, bus } = service
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 16 * 2 ** 10, perMessageDeflate: false })
  const tell = (id: string, answer: DoubleAnswer) => bus().publish(roomOf(id), JSON.stringify(answer))

  async function look(id: string, account: string, mode: string): Promise<void> {
    const pair = await database.transaction(async (within) => {
      // One pairing at a time, or two people would each be given a third.
      await within(`select pg_advisory_xact_lock(hashtext('body double'))`)
      const [me] = await within<Waiting>('select * from waiting_partners where id = $1 and partner is null', [id])
      const [other] = await within<Waiting>(
        `select * from waiting_partners w where mode = $1 and account <> $2 and partner is null and not exists (
           select from blocked_partners b where (b.account = $2 and b.other = w.account) or (b.account = w.account and b.other = $2))
         order by since limit 1`,
        [mode, account],
      )
      if (!me || !other) return null
      const room = `meet-${newToken()}`
      await within('update waiting_partners set partner = case id when $1 then $2 else $1 end, room = $3 where id in ($1, $2)', [
        id,
        other.id,
        room,
      ])
      // Both sides compare ids to decide who gives way, so the made-up ones sort as the real ones do.
      for (const [one, two] of [[me, other] as const, [other, me] as const])
        await within('insert into doubles values ($1, $2, $3, $4, $5)', [
          room,
          one.account,
          `${one.account < two.account ? '-' : 'z'}${randomUUID()}`,
          one.handle,
          Date.now(),
        ])
      return { me, other, room }
    })
    if (!pair) return
    const partnerOf = ({ handle, working_on: workingOn, since }: Waiting) => ({ handle, workingOn, joinedAt: since })
    tell(pair.me.id, { type: 'matched', payload: { partner: partnerOf(pair.other), meeting: { roomId: pair.room } } })
    tell(pair.other.id, { type: 'matched', payload: { partner: partnerOf(pair.me), meeting: { roomId: pair.room } } })
  }
  async function leave(id: string, block = false) {
    const [gone] = await query<{ account: string; partner: string | null }>(
      'delete from waiting_partners where id = $1 returning account, partner',
      [id],
    )
    if (!gone?.partner) return
    if (block)
      await query('insert into blocked_partners select $1, account from waiting_partners where id = $2 on conflict do nothing', [
        gone.account,
        gone.partner,
      ])
    await query('delete from waiting_partners where id = $1', [gone.partner])
    tell(gone.partner, { type: 'partnerLeft' })
  }

  sockets.on('connection', (socket: WebSocket) => {
    const id = randomUUID()
    let handle = ''
    let stop = () => {}
    let heard = Date.now()
    const watch = setInterval(() => Date.now() - heard > SILENT && socket.terminate(), SILENT / 4)
    const late = setTimeout(() => socket.close(4401), UNKNOWN_MS)
    const refuse = (code: 'bd_sign_in' | 'bd_bad_request', message: string) => {
      socket.send(JSON.stringify({ type: 'error', payload: { code, message } }))
      socket.close(4401)
    }
    async function take(said: string) {
      const { type, payload } = JSON.parse(said)
      if (type === 'announce' && !handle) {
        const asked = readFields(announcement, payload ?? {})
        const who = await sessionsOf(service).whose(asked.token)
        if (!who) return refuse('bd_sign_in', 'Sign in to find a body double.')
        if (!HANDLE.test(asked.handle)) return refuse('bd_bad_request', 'This handle cannot be used here.')
        clearTimeout(late)
        handle = asked.handle
        stop = bus().join(roomOf(id), { send: (text) => socket.readyState === socket.OPEN && socket.send(text) })
        await query('insert into waiting_partners values ($1, $2, $3, $4, $5, $6, $7)', [
          id,
          service.id,
          who.account,
          asked.mode,
          asked.workingOn,
          handle,
          Date.now(),
        ])
        return look(id, who.account, asked.mode)
      }
      if (!handle) return
      if (type === 'cancel' || type === 'end' || type === 'block') return leave(id, type === 'block')
      if (type !== 'chat') return
      const [own] = await query<{ partner: string | null }>('select partner from waiting_partners where id = $1', [id])
      const line = words(2000).read(payload?.text, 'text')
      if (own?.partner) tell(own.partner, { type: 'chat', payload: { id: randomUUID(), senderHandle: handle, text: line, ts: Date.now() } })
    }
    let last = Promise.resolve()
    socket.on('message', (data) => {
      heard = Date.now()
      last = last.then(() => take(String(data))).catch(() => {})
    })
    socket.on('error', () => {})
    socket.on('close', () => {
      clearTimeout(late)
      clearInterval(watch)
      service.inBackground(
        'matcher',
        last.then(() => leave(id)).finally(() => stop()),
      )
    })
  })
  return {
    sockets,
    /** People whose process ended. */
    async sweep() {
      const gone = await query<{ id: string }>('select id from waiting_partners where process not in (select id from processes)')
      for (const row of gone) await leave(row.id)
    },
  }
})
