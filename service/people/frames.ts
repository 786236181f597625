// Presence, knocks, calls and meetings.
import type { PresenceStatus } from '../../shared/service/people.ts'
import { accountsOf } from '../accounts/accounts.ts'
import { accountRoom, type Service } from '../context.ts'
import { fields, flag, maybe, oneOf, raw, text } from '../input.ts'
import { may } from '../rights.ts'
import { type Frames, frame, frameText, type Window } from '../sockets.ts'
import { presenceOf } from './presence.ts'
import { roomsOf } from './rooms.ts'

const MOST_SIGNAL = 256 * 2 ** 10
const STATUSES: PresenceStatus[] = ['online', 'focus', 'away', 'busy', 'offline']
const RING_GRACE = 15_000
const KNOWN_FOR = 60_000

/** What one window is doing; a call has dozens of signals, and each would otherwise ask the database who may reach whom. */
interface Talk {
  call: string | null
  /** Whom it rings, until they answer. */
  rings: { callId: string; to: string } | null
  reachable: Map<string, number>
}

export function frames(service: Service): Frames {
  const { query, tell, bus } = service
  const presence = presenceOf(service)
  const rooms = roomsOf(service)
  const accounts = accountsOf(service)
  const talks = new WeakMap<Window, Talk>()

  function talkOf(window: Window): Talk {
    const known = talks.get(window)
    if (known) return known
    const talk: Talk = { call: null, rings: null, reachable: new Map() }
    talks.set(window, talk)
    window.onEnd(() => stopRinging(window, talk))
    return talk
  }
  /** There is no time limit for ringing, so a caller who is gone would ring for ever. */
  function stopRinging(window: Window, { rings }: Talk) {
    if (!rings) return
    const look = async () => {
      const back = await query('select 1 from present where account = $1', [window.account])
      if (!back.length) tell(accountRoom(rings.to), 'callEnded', { callId: rings.callId })
    }
    setTimeout(() => service.inBackground('calls', look()), RING_GRACE).unref()
  }
  async function reaches(window: Window, to: string) {
    const { reachable } = talkOf(window)
    if ((reachable.get(to) ?? 0) > Date.now()) return true
    const isPeer = await may(query, window.account, 'reach', 'person', to)
    if (isPeer) reachable.set(to, Date.now() + KNOWN_FOR)
    return isPeer
  }
  async function setCall(window: Window, call: string | null) {
    talkOf(window).call = call
    await query('update present set busy = $2 where window_id = $1', [window.id, call])
  }
  const stopOwn = (window: Window, callId: string) =>
    bus().publish(accountRoom(window.account), frameText('callEnded', { callId }), { except: window })

  const said = {
    status: oneOf(...STATUSES),
    workingOn: maybe(text(200)),
    location: maybe(fields({ kind: oneOf('desk'), id: text() })),
    visible: maybe(flag),
  }
  const callId = text()
  const roomId = text()
  const to = text()
  return {
    presenceJoin: frame(said, async (window, payload) => {
      await presence.say(window, payload)
      window.tell('presenceSnapshot', { peers: await presence.peers(window.account) })
    }),
    presenceUpdate: frame(said, (window, payload) => presence.say(window, payload)),
    presenceLeave: frame({}, (window) => presence.leave(window)),
    knock: frame({ to, note: maybe(text(500)) }, async (window, { to: other, note = '' }) => {
      if (await reaches(window, other)) tell(accountRoom(other), 'knocked', { from: await accounts.personOf(window.account), note })
    }),

    callInvite: frame({ callId, to, media: oneOf('audio', 'video') }, async (window, call) => {
      if (!(await reaches(window, call.to))) return
      await setCall(window, call.callId)
      talkOf(window).rings = call
      tell(accountRoom(call.to), 'callIncoming', { callId: call.callId, media: call.media, from: await accounts.personOf(window.account) })
    }),
    callAccept: frame({ callId, to }, async (window, call) => {
      if (!(await reaches(window, call.to))) return
      await setCall(window, call.callId)
      stopOwn(window, call.callId)
      tell(accountRoom(call.to), 'callAccepted', { callId: call.callId })
    }),
    callDecline: frame({ callId, to }, async (window, call) => {
      if (!(await reaches(window, call.to))) return
      // It was accepted, and then there was no microphone.
      if (talkOf(window).call === call.callId) await setCall(window, null)
      // A window that talks already declines by itself; another one may still ring.
      const isBusy =
        talkOf(window).call !== null ||
        (await query('select 1 from present where window_id = $1 and busy is not null', [window.id])).length > 0
      const free = isBusy && (await query('select 1 from present where account = $1 and busy is null', [window.account])).length > 0
      if (free) return
      stopOwn(window, call.callId)
      tell(accountRoom(call.to), 'callDeclined', { callId: call.callId })
    }),
    callEnd: frame({ callId, to }, async (window, call) => {
      const talk = talkOf(window)
      talk.rings = null
      if (talk.call === call.callId) await setCall(window, null)
      if (await reaches(window, call.to)) tell(accountRoom(call.to), 'callEnded', { callId: call.callId })
    }),
    callSignal: frame({ callId, to, data: raw }, async (window, call) => {
      talkOf(window).rings = null
      if (call.data.length <= MOST_SIGNAL && (await reaches(window, call.to)))
        tell(accountRoom(call.to), 'callSignal', { callId: call.callId, from: window.account, data: call.data })
    }),

    meetingJoin: frame({ roomId, title: maybe(text(400)) }, async (window, { roomId: room, title }) => {
      window.onEnd(() => rooms.closed(window))
      await rooms.join(window, room, title)
    }),
    meetingLeave: frame({ roomId }, (window, { roomId: room }) => rooms.leave(window, room)),
    meetingInvite: frame({ roomId, to, title: maybe(text(400)) }, async (window, invite) => {
      if (!(await rooms.mayInvite(window, invite.roomId)) || !(await reaches(window, invite.to))) return
      const { roomId: room, title } = invite
      tell(accountRoom(invite.to), 'meetingInvited', {
        roomId: room,
        ...(title ? { title } : {}),
        from: await accounts.personOf(window.account),
      })
    }),
    meetingInviteOpen: frame({ roomId }, (window, { roomId: room }) => rooms.tellIfOver(window, room)),
    meetingSignal: frame({ roomId, to, data: raw }, async (window, signal) => {
      if (signal.data.length <= MOST_SIGNAL) await rooms.signal(window, signal)
    }),
  }
}
