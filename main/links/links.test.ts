import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { openFiles, takeOpenedFiles } from './openedFiles.ts'
import { handleAuthUrl, markdownFiles, meetingRooms, shareTokens } from './router.ts'

let platform: StandIn
beforeEach(() => {
  platform = createStandInPlatform()
  setPlatform(platform)
  for (const box of [shareTokens, meetingRooms, markdownFiles]) {
    box.take()
    box.rest()
  }
})

test.each([
  ['ombrix://meet?room=meet-a-b', 'room', 'meet-a-b'],
  ['vellicor://share?token=t.1', 'token', 't.1'],
  ['ombrix://share?token=a b', null, null],
  ['vellicor://edit-md?path=notes.md', null, null],
  ['ombrix://edit-md?path=/ops/notes.md', 'path', '/ops/notes.md'],
  ['ombrix://widget/123', null, null],
  ['https://meet?room=x', null, null],
])('%s', (address, kind, value) => {
  expect(handleAuthUrl(address)).toBe(kind !== null)
  expect([shareTokens.take(), meetingRooms.take(), markdownFiles.take()]).toEqual([
    kind === 'token' ? value : null,
    kind === 'room' ? value : null,
    kind === 'path' ? value : null,
  ])
})

test('a link that starts the application waits for the first page; later ones are told at once', () => {
  handleAuthUrl('ombrix://share?token=first')
  handleAuthUrl('ombrix://share?token=second')
  expect(platform.sent).toEqual([])
  expect([shareTokens.take(), shareTokens.take()]).toEqual(['second', null])
  handleAuthUrl('ombrix://share?token=third')
  expect(platform.sent).toEqual([{ to: 'all', channel: 'share:incoming-token', values: ['third'] }])
})

test('opened files come as one batch with a reason for each that cannot be read', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-open-'))
  writeFileSync(join(folder, 'a.ombrix-note'), 'text')
  mkdirSync(join(folder, 'b.ombrix-note'))
  openFiles([join(folder, 'a.ombrix-note'), join(folder, 'b.ombrix-note')])
  openFiles([join(folder, 'gone.ombrix-note')])
  expect(await takeOpenedFiles()).toEqual([
    { name: 'a.ombrix-note', text: 'text' },
    { name: 'b.ombrix-note', error: 'it is not a file' },
    { name: 'gone.ombrix-note', error: 'it could not be read' },
  ])
  expect(await takeOpenedFiles()).toEqual([])
})
