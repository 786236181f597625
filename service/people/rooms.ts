// Meeting rooms: who is in them, and the signals between their members. Whoever knows a room's id may enter it.
import type { Person } from '../../shared/service/people.ts'
import { accountsOf } from '../accounts/accounts.ts'
import { accountRoom, perService } from '../context.ts'
import type { Window } from '../sockets.ts'

/** A short gap of the network ends no picture: the media still flow. */
const GRACE = 15_000
const DAY = 86_400_000

export const roomsOf = perService((service) => {
  const { query, tell } = service

  const membersOf = async (room: string) =>
    (await query<{ account: string }>('select account from in_rooms where room = $1 order by account', [room])).map(
      ({ account }) => account,
    )
  /** In a room of two strangers nobody learns who the other one is. */
  async function personIn(room: string, account: string): Promise<Person> {
    const [double] = await query<{ alias: string; handle: string }>('select alias, handle from doubles where room = $1 and account = $2', [
      room,
      account,
    ])
    return double
      ? { accountId: double.alias, handle: double.handle, firstName: null, lastName: null }
      : accountsOf(service).personOf(account)
  }
  async function tellOthers(room: string, account: string, type: string, payload: object) {
    const others = (await membersOf(room)).filter((one) => one !== account)
    tell(others.map(accountRoom), type, payload)
  }
  async function sayLeft(room: string, account: string) {
    const { accountId } = await personIn(room, account)
    await tellOthers(room, account, 'meetingPeerLeft', { roomId: room, accountId })
  }
  async function sweep() {
    const now = Date.now()
    await query(
      `update in_rooms r set leaves_at = $1 where leaves_at is null and not exists (select from present p where p.window_id = r.window_id)`,
      [now + GRACE],
    )
    const gone = await query<{ room: string; account: string }>('delete from in_rooms where leaves_at < $1 returning room, account', [now])
    for (const { room, account } of gone) await sayLeft(room, account)
    await query('delete from doubles where at < $1', [now - DAY])
  }

  return {
    sweep,
    async join(window: Window, room: string, title?: string) {
      const double = await query<{ account: string }>('select account from doubles where room = $1', [room])
      if (double.length && !double.some(({ account }) => account === window.account)) return
      await query(
        `insert into in_rooms values ($1, $2, $3, $4, null) on conflict (room, account) do update set window_id = excluded.window_id, leaves_at = null`,
        [room, window.account, window.id, title ?? null],
      )
      await query('update present set busy = $2 where window_id = $1', [window.id, room])
      const others = (await membersOf(room)).filter((account) => account !== window.account)
      window.tell('meetingRoster', { roomId: room, peers: await Promise.all(others.map((account) => personIn(room, account))) })
      // Somebody who is still in the room is announced again: both sides then repeat what got lost.
      tell(others.map(accountRoom), 'meetingPeerJoined', { roomId: room, peer: await personIn(room, window.account) })
    },
    async leave(window: Window, room: string) {
      const gone = await query('delete from in_rooms where room = $1 and account = $2 returning 1', [room, window.account])
      await query('update present set busy = null where window_id = $1', [window.id])
      if (gone.length) await sayLeft(room, window.account)
    },
    /** The window is gone; its member stays for a moment and is then looked for again. */
    closed(window: Window) {
      service.inBackground('meetings', query('update in_rooms set leaves_at = $2 where window_id = $1', [window.id, Date.now() + GRACE]))
      setTimeout(() => service.inBackground('meetings', sweep()), GRACE + 100).unref()
    },
    async signal(window: Window, { roomId, to, data }: { roomId: string; to: string; data: string }) {
      const [found] = await query<{ account: string }>(
        // Strangers know each other by their made-up ids alone, so a guessed real one reaches nobody.
        `select case when exists (select from doubles where room = $1) then (select account from doubles where room = $1 and alias = $3) else $3 end as account
         from in_rooms where room = $1 and account = $2`,
        [roomId, window.account, to],
      )
      if (!found || !(await membersOf(roomId)).includes(found.account)) return
      tell(accountRoom(found.account), 'meetingSignal', { roomId, from: (await personIn(roomId, window.account)).accountId, data })
    },
    /** For whoever was invited: nobody is in it any more, or they have come in with another window. */
    async tellIfOver(window: Window, room: string) {
      const members = await membersOf(room)
      if (!members.length || members.includes(window.account)) window.tell('meetingInviteOver', { roomId: room })
    },
    async mayInvite(window: Window, room: string) {
      const [member] = await query(
        'select 1 from in_rooms where room = $1 and account = $2 and not exists (select from doubles where room = $1)',
        [room, window.account],
      )
      return !!member
    },
  }
})
