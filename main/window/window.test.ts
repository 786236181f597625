import { beforeEach, expect, test, vi } from 'vitest'
import { openTestDatabase } from '../db/testing.ts'
import { type Guest, type PopupRequest, setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { createCommandCenter } from './commandCenter.ts'
import { guestRules } from './guests.ts'
import { DENIED_PERMISSIONS, decideDownload, decidePermission } from './permissions.ts'
import { decidePopup, listPopups, startDeskPopups } from './popups.start.ts'

let platform: StandIn
beforeEach(() => {
  platform = createStandInPlatform()
  setPlatform(platform)
})

test('what is never allowed needs no question; camera and microphone ask once a site', async () => {
  for (const permission of DENIED_PERMISSIONS) expect(await decidePermission('persist:x', permission, 'https://a.example')).toBe(false)
  expect(await decidePermission('persist:ombrix-browser', 'notifications', 'https://a.example')).toBe(false)
  expect(await decidePermission('persist:connectedapp-1', 'notifications', 'https://a.example')).toBe(true)
  platform.answers.ask.push(1)
  expect(await decidePermission('persist:x', 'media', 'https://a.example/call')).toBe(true)
  expect(await decidePermission('persist:x', 'media', 'https://a.example/other')).toBe(true)
  platform.answers.ask.push(0)
  for (let k = 0; k < 2; k++) expect(await decidePermission('persist:x', 'media', 'https://b.example')).toBe(false)
  expect(platform.asked.filter(([what]) => what === 'dialogs.ask')).toHaveLength(2)
})

test('a question that nobody has answered may come again after a while', async () => {
  vi.useFakeTimers()
  const ask = () => decidePermission('persist:x', 'media', 'https://late.example')
  const asked = () => platform.asked.filter(([what]) => what === 'dialogs.ask').length
  expect([await ask(), await ask(), asked()]).toEqual([null, null, 1])
  vi.advanceTimersByTime(61_000)
  platform.answers.ask.push(1)
  expect([await ask(), asked()]).toEqual([true, 2])
  vi.useRealTimers()
})

test('a file that was pressed for is saved; one that comes by itself is asked about', async () => {
  const session = platform.guests.session('persist:x')
  const guest = (isPressed: boolean) =>
    ({ id: 1, session, address: () => 'https://files.example/', takePress: () => isPressed }) as unknown as Guest
  expect([await decideDownload(guest(true), 'https://files.example/a.zip'), platform.asked.length]).toEqual([true, 0])
  platform.answers.ask.push(0)
  expect(await decideDownload(guest(false), 'https://files.example/b.exe')).toBe(false)
})

test.each([
  ['https://a.example', true],
  ['about:blank', true],
  [' FILE:///etc/passwd', false],
  ['Blob:https://a.example/1', false],
])('a guest at %s', (address, admitted) => {
  expect(guestRules.admit(address, platform.guests.session('persist:x'))).toBe(admitted)
})

test.each<[string, Partial<PopupRequest>, string, [number, number] | null]>([
  ['a link in a new tab', { address: 'https://a.example/blog/logins' }, 'forward', null],
  ['a service that signs in by itself', { address: 'https://www.github.com/ada' }, 'card', [1180, 820]],
  ['a sign-in in a new tab', { address: 'https://a.example/login' }, 'card', [1180, 820]],
  ['a window', { wants: 'window' }, 'card', [520, 720]],
  ['a window with a size', { size: { width: 400, height: 500 } }, 'card', [400, 500]],
  ['a program', { address: 'mailto:ada@a.example' }, 'refuse', null],
  ['a sign-in pressed with a key held', { address: 'https://a.example/login', hasOpener: false }, 'forward', null],
])('%s that a site opens', async (_, more, decision, size) => {
  const deaf = () => () => {}
  const { window } = platform
  const guest = { id: 7, window, address: () => '', title: () => '', onMove: deaf, onTitle: deaf, onKey: deaf, onGone: deaf }
  const opener = guest as unknown as Guest
  const request: PopupRequest = {
    opener,
    address: 'https://a.example/two',
    frameName: '',
    size: {},
    wants: 'front-tab',
    hasOpener: true,
    ...more,
  }
  expect(decidePopup(request)).toBe(decision)
  if (!size) return
  startDeskPopups()
  await platform.emit('card', opener, request)
  const [card] = listPopups()
  expect([card?.preferredWidth, card?.preferredHeight]).toEqual(size)
})

test('a page that comes after its window was shown is ready all the same, and counts as one launch', async () => {
  const workspace = openTestDatabase()
  const said = vi.spyOn(console, 'log').mockReturnValue()
  const complained = vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers()
  await createCommandCenter()
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  expect(complained).toHaveBeenCalledOnce()
  for (const _load of ['first', 'again']) await platform.emit('window.ready')
  expect(said.mock.calls).toEqual([['window ready']])
  expect(workspace.db.prepare("SELECT value FROM usage_counters WHERE key = 'anon_launches'").pluck().get()).toBe(1)
  workspace.end()
  vi.restoreAllMocks()
})

test('a mail link says so where no program opens it', async () => {
  await createCommandCenter()
  platform.system.openAddress = async () => ({ ok: false, error: 'No program' })
  await platform.emit('window.leave', 'new-window', 'mailto:ada%40a.example?subject=Hi')
  await expect.poll(() => platform.asked.findLast(([what]) => what === 'dialogs.ask')?.[1]).toMatchObject({ detail: 'ada@a.example' })
})
