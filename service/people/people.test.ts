import { afterAll, beforeAll, expect, test } from 'vitest'
import WebSocket from 'ws'
import { ask, chat, openWindow, startServices, type TestPerson, type TestServices, type TestWindow } from '../test/services.ts'

let running: TestServices
let first = ''
let second = ''
let ada: TestPerson
let ben: TestPerson
let eve: TestPerson
beforeAll(async () => {
  running = await startServices({ turnUrl: 'turn:relay.example.org', turnSecret: 'secret' })
  first = running.first.url
  second = running.second.url
  ;[ada, ben, eve] = await Promise.all([running.signUp({ firstName: 'Ada' }), running.signUp(), running.signUp()])
  const org = (await ask(first, 'POST /orgs', ada.token, { name: 'Studio' })).json.id
  await running.hire(ada, org, ben)
})
afterAll(() => running.stop())

const here = { status: 'online', workingOn: null, location: null, visible: true }
async function joined(url: string, person: TestPerson) {
  const window = await openWindow(url, person.token)
  window.send('presenceJoin', here)
  return { ...window, peers: (await window.next('presenceSnapshot')).peers }
}
/** Frames of one window run in order: once this is answered, all before it are done. */
async function settle({ send, next }: TestWindow) {
  send('presenceJoin', here)
  await next('presenceSnapshot')
}

test('colleagues see each other in all processes, strangers and the invisible are not seen', async () => {
  const a = await joined(first, ada)
  const e = await joined(first, eve)
  const b = await joined(second, ben)
  expect(b.peers).toMatchObject([{ accountId: ada.id, firstName: 'Ada', status: 'online' }])
  expect(e.peers).toEqual([])
  b.send('presenceUpdate', { ...here, status: 'focus', workingOn: 'In a focus session', location: { kind: 'desk', id: 'd1' } })
  await a.next('presenceUpdate')
  expect(await a.next('presenceUpdate')).toMatchObject({
    accountId: ben.id,
    online: true,
    status: 'focus',
    location: { kind: 'desk', id: 'd1' },
  })
  b.send('presenceUpdate', { ...here, visible: false })
  expect(await a.next('presenceUpdate')).toMatchObject({ accountId: ben.id, online: false })
  b.send('presenceUpdate', here)
  expect(await a.next('presenceUpdate')).toMatchObject({ online: true })
  b.socket.terminate()
  expect(await a.next('presenceUpdate')).toMatchObject({ accountId: ben.id, online: false })
  // Somebody who only wrote to Ada may not see her, until she answers.
  const conversationId = await chat(first, 'startDirectMessage', eve.token, { handle: ada.handle })
  await chat(first, 'sendMessage', eve.token, { conversationId, text: 'Hello' })
  expect((await joined(first, eve)).peers).toEqual([])
  await chat(first, 'sendMessage', ada.token, { conversationId, text: 'Hello' })
  expect((await joined(first, eve)).peers).toMatchObject([{ accountId: ada.id }])
  for (const { socket } of [a, e]) socket.close()
})

test('whoever leaves a desk at one computer is still on it at the other', async () => {
  const a = await joined(first, ada)
  const [desk, other] = [await joined(first, ben), await joined(second, ben)]
  for (let joins = 0; joins < 2; joins++) await a.next('presenceUpdate')
  const location = { kind: 'desk', id: 'd1' }
  const seen = []
  for (const [window, place] of [
    [desk, location],
    [other, location],
    [other, null],
    [desk, null],
  ] as const) {
    window.send('presenceUpdate', { ...here, location: place })
    seen.push((await a.next('presenceUpdate')).location)
  }
  expect(seen).toEqual([location, location, location, null])
  for (const { socket } of [a, desk, other]) socket.close()
})

test('a call rings in all windows, ends in the others once one answers, and never comes from a stranger', async () => {
  const [a, b1, b2] = await Promise.all([openWindow(first, ada.token), openWindow(second, ben.token), openWindow(first, ben.token)])
  const stranger = await running.signUp()
  const s = await openWindow(first, stranger.token)
  s.send('callInvite', { callId: 'c0', to: ben.id, media: 'video' })
  s.send('knock', { to: ben.id, note: 'let me in' })
  await settle(s)
  a.send('knock', { to: ben.id, note: 'A minute?' })
  expect(await b1.next('knocked')).toMatchObject({ from: { accountId: ada.id, firstName: 'Ada' }, note: 'A minute?' })
  a.send('callInvite', { callId: 'c1', to: ben.id, media: 'audio' })
  for (const window of [b1, b2])
    expect(await window.next('callIncoming')).toMatchObject({ callId: 'c1', media: 'audio', from: { accountId: ada.id } })
  b1.send('callAccept', { callId: 'c1', to: ada.id })
  expect([await a.next('callAccepted'), await b2.next('callEnded')]).toEqual([{ callId: 'c1' }, { callId: 'c1' }])
  b1.send('callSignal', { callId: 'c1', to: ada.id, data: '{"kind":"answer"}' })
  expect(await a.next('callSignal')).toMatchObject({ callId: 'c1', data: '{"kind":"answer"}' })

  // Another colleague calls: the window that talks declines by itself, and the other one goes on ringing.
  const a2 = await openWindow(second, ada.token)
  a2.send('callInvite', { callId: 'c2', to: ben.id, media: 'video' })
  for (const window of [b1, b2]) await window.next('callIncoming')
  b1.send('callDecline', { callId: 'c2', to: ada.id })
  await settle(b1)
  b2.send('callDecline', { callId: 'c2', to: ada.id })
  await a2.next('callDeclined')
  await settle(a2)
  expect(a2.frames.filter(({ type }) => type === 'callDeclined')).toEqual([])
  for (const { socket } of [a, a2, b1, b2, s]) socket.close()
})

test('a meeting passes signals between its members only, and keeps a place through a short gap', async () => {
  const [a, b, e] = await Promise.all([openWindow(first, ada.token), openWindow(second, ben.token), openWindow(first, eve.token)])
  a.send('meetingJoin', { roomId: 'meet-1', title: 'Kiln' })
  expect(await a.next('meetingRoster')).toEqual({ roomId: 'meet-1', peers: [] })
  a.send('meetingInvite', { roomId: 'meet-1', to: ben.id, title: 'Kiln' })
  expect(await b.next('meetingInvited')).toMatchObject({ roomId: 'meet-1', title: 'Kiln', from: { accountId: ada.id } })
  e.send('meetingSignal', { roomId: 'meet-1', to: ada.id, data: 'from outside' })
  await settle(e)
  // While somebody waits there, an invitation stays.
  let isOver = false
  b.socket.on('message', (data) => {
    isOver ||= String(data).includes('meetingInviteOver')
  })
  b.send('meetingInviteOpen', { roomId: 'meet-1' })
  await settle(b)
  expect(isOver).toBe(false)
  b.send('meetingJoin', { roomId: 'meet-1' })
  expect(await b.next('meetingRoster')).toMatchObject({ peers: [{ accountId: ada.id }] })
  expect(await a.next('meetingPeerJoined')).toMatchObject({ peer: { accountId: ben.id } })
  b.send('meetingSignal', { roomId: 'meet-1', to: ada.id, data: 'offer' })
  expect(await a.next('meetingSignal')).toEqual({ roomId: 'meet-1', from: ben.id, data: 'offer' })
  b.socket.terminate()
  const back = await openWindow(first, ben.token)
  back.send('meetingJoin', { roomId: 'meet-1' })
  await a.next('meetingPeerJoined')
  back.send('meetingLeave', { roomId: 'meet-1' })
  expect(await a.next('meetingPeerLeft')).toEqual({ roomId: 'meet-1', accountId: ben.id })
  a.send('meetingLeave', { roomId: 'meet-1' })
  await settle(a)
  back.send('meetingInviteOpen', { roomId: 'meet-1' })
  expect(await back.next('meetingInviteOver')).toEqual({ roomId: 'meet-1' })
  for (const { socket } of [a, back, e]) socket.close()
})

test('the password for the relay ends after an hour', async () => {
  const { iceServers } = (await ask(first, 'GET /calls/servers', ada.token)).json as unknown as {
    iceServers: { username: string; urls: string[] }[]
  }
  expect(iceServers).toMatchObject([{ urls: ['turn:relay.example.org'], credential: expect.any(String) }])
  expect(Number(iceServers[0]?.username.split(':')[0]) * 1000 - Date.now()).toBeLessThanOrEqual(3_600_000)
})

test('two strangers keep each other company under made-up names, also on video', async () => {
  async function look(url: string, { token }: TestPerson, handle: string, mode = 'silent') {
    const socket = new WebSocket(`${url.replace('http', 'ws')}/body-double`)
    const said: { type: string; payload: Record<string, never> }[] = []
    socket.on('message', (data) => said.push(JSON.parse(String(data))))
    await new Promise((done) => socket.on('open', done))
    socket.send(JSON.stringify({ type: 'announce', payload: { mode, workingOn: 'a paper', handle, token } }))
    const next = async (type: string) => {
      await expect.poll(() => said.some((one) => one.type === type)).toBe(true)
      return said.splice(0, said.findIndex((one) => one.type === type) + 1).at(-1)?.payload as Record<string, unknown>
    }
    return { socket, next, send: (type: string, payload = {}) => socket.send(JSON.stringify({ type, payload })) }
  }
  expect(await (await look(first, { ...ada, token: 'guess' }, 'CalmOtter')).next('error')).toMatchObject({ code: 'bd_sign_in' })
  const one = await look(first, ada, 'CalmOtter')
  const other = await look(first, ben, 'LoudOtter', 'open')
  const two = await look(second, eve, 'FocusedFalcon')
  const match = (await one.next('matched')) as { partner: object; meeting: { roomId: string } }
  expect(match).toMatchObject({ partner: { handle: 'FocusedFalcon', workingOn: 'a paper' } })
  await two.next('matched')
  two.send('chat', { text: 'Hi' })
  expect(await one.next('chat')).toMatchObject({ senderHandle: 'FocusedFalcon', text: 'Hi' })

  const [a, b, e] = await Promise.all([openWindow(first, ada.token), openWindow(second, ben.token), openWindow(second, eve.token)])
  const { roomId } = match.meeting
  a.send('meetingJoin', { roomId })
  await a.next('meetingRoster')
  b.send('meetingJoin', { roomId })
  await settle(b)
  e.send('meetingJoin', { roomId })
  const { peers } = (await e.next('meetingRoster')) as { peers: { accountId: string; handle: string }[] }
  expect(peers).toMatchObject([{ handle: 'CalmOtter', firstName: null }])
  expect(peers[0]?.accountId).not.toBe(ada.id)
  // Both compare ids to decide who gives way: one of them has to.
  const { peer } = (await a.next('meetingPeerJoined')) as { peer: { accountId: string; handle: string } }
  expect([ada.id < peer.accountId, eve.id < (peers[0]?.accountId ?? '')].sort()).toEqual([false, true])
  e.send('meetingSignal', { roomId, to: peers[0]?.accountId, data: 'offer' })
  expect(await a.next('meetingSignal')).toEqual({ roomId, from: peer.accountId, data: 'offer' })

  two.send('block')
  await one.next('partnerLeft')
  const again = [await look(first, ada, 'CalmOtter'), await look(first, eve, 'FocusedFalcon')]
  const third = await look(second, ben, 'ThirdOne')
  expect(await third.next('matched')).toMatchObject({ partner: { handle: expect.stringMatching(/CalmOtter|FocusedFalcon/) } })
  for (const { socket } of [one, two, other, third, ...again, a, b, e]) socket.close()
})
