// Which windows are open, in all processes. A process that gives no sign of life has nobody present.
import { perService, type Service } from '../context.ts'
import type { Window } from '../sockets.ts'
import { matcherOf } from './matcher.ts'
import { presenceOf } from './presence.ts'
import { roomsOf } from './rooms.ts'

const SIGN_EVERY = 10_000
const SILENT = 30_000

const sweepOf = perService((service) => async () => {
  const { query, id } = service
  const now = Date.now()
  await query('insert into processes values ($1, $2) on conflict (id) do update set seen_at = excluded.seen_at', [id, now])
  await query('delete from processes where seen_at < $1', [now - SILENT])
  const gone = await query<{ account: string }>('delete from present where process not in (select id from processes) returning account')
  for (const account of new Set(gone.map((row) => row.account))) await presenceOf(service).announce(account)
  await roomsOf(service).sweep()
  await matcherOf(service).sweep()
})

/** Gives the way to end it. */
export async function startRegister(service: Service): Promise<() => Promise<void>> {
  const { query, id } = service
  const sweep = sweepOf(service)
  await sweep()
  const timer = setInterval(() => service.inBackground('register', sweep()), SIGN_EVERY)
  return async () => {
    clearInterval(timer)
    // The others tell at their next look who went with us, unless those people are back by then.
    await query('delete from processes where id = $1', [id]).catch(() => {})
  }
}

export async function registerWindow(service: Service, window: Window): Promise<void> {
  const { query, id } = service
  await query('insert into present (window_id, process, account, updated_at) values ($1, $2, $3, $4)', [
    window.id,
    id,
    window.account,
    Date.now(),
  ])
  window.onEnd(() => service.inBackground('register', closeWindow(service, window)))
}
async function closeWindow(service: Service, window: Window) {
  const [gone] = await service.query<{ status: string | null }>('delete from present where window_id = $1 returning status', [window.id])
  if (gone?.status) await presenceOf(service).announce(window.account)
}
