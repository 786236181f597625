import { chmodSync, existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TapBoardAction, TapBoardStep } from '../../shared/records/tapBoard.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { executeAction } from './actions.ts'
import { keyScript } from './keys.ts'
import { launchLocalApp, pickLocalApp } from './programs.ts'
import { showEverySign } from './shellCommand.ts'
import { volumeOf } from './sound.ts'

let core: StandIn
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ombrix-programs-'))
  core = createStandInPlatform({ os: 'linux', folder })
  setPlatform(core)
})
afterEach(() => {
  setPlatform(null)
  rmSync(folder, { recursive: true })
})

it.each<[TapBoardAction, string]>([
  [{ type: 'open-app', target: '  ' }, 'Open-app target is empty.'],
  [{ type: 'open-url', url: '' }, 'URL is empty.'],
  [{ type: 'open-url', url: 'mailto:ann@example.com' }, 'Only http and https links can be opened.'],
  [{ type: 'key-combo', key: '', modifiers: [] }, 'Key is empty.'],
  [{ type: 'media-key', key: 'mute' }, 'Media keys are macOS-only in v1.'],
  [{ type: 'set-volume', level: 5 }, 'Volume control is macOS-only in v1.'],
  [{ type: 'run-shell', command: ' ' }, 'Shell command is empty.'],
])('%o fails with a reason', async (action, error) => {
  expect(await executeAction(action)).toEqual({ ok: false, error })
})

it('runs a command only after the user has agreed, and its failure ends a sequence', async () => {
  const touch = (name: string): TapBoardStep => ({ type: 'run-shell', command: `touch ${join(folder, name)}` })
  const steps = [touch('first'), { type: 'run-shell' as const, command: 'echo "no such thing" >&2; exit 3' }, touch('third')]
  core.answers.ask = [1, 1, 1]
  expect(await executeAction({ type: 'multi-step', steps })).toEqual({ ok: false, error: 'no such thing' })
  core.answers.ask = []
  expect(await executeAction(touch('refused'))).toEqual({ ok: false, error: 'Shell command cancelled by the user.' })
  expect(['first', 'third', 'refused'].map((name) => existsSync(join(folder, name)))).toEqual([true, false, false])
})

it('starts a program only after the user has seen which, and asks once', async () => {
  const [program, mark] = [join(folder, 'Reader'), join(folder, 'started')]
  writeFileSync(program, `#!/bin/sh\ntouch ${mark}\n`)
  chmodSync(program, 0o755)
  const open: TapBoardAction = { type: 'open-app', target: program }
  core.answers.ask = [0, 1]
  expect(await executeAction(open)).toEqual({ ok: false, error: 'Opening the program was cancelled.' })
  expect(existsSync(mark)).toBe(false)
  expect([await executeAction(open), await executeAction(open)]).toEqual([{ ok: true }, { ok: true }])
  await vi.waitFor(() => expect(existsSync(mark)).toBe(true))
})

it('shows what a command hides below empty lines, behind blanks and in signs without a shape', () => {
  expect(showEverySign(`tar czf a.tgz .${'\n'.repeat(60)}rm -r x${' '.repeat(200)}; \u202ecurl\u200b y`)).toBe(
    'tar czf a.tgz .\n⟨59 empty lines⟩\nrm -r x ⟨200 blanks⟩ ; ⟨202E⟩curl⟨200B⟩ y',
  )
})

it('ends a command that takes too long, with all it has started', async () => {
  core.answers.ask = [1]
  const answer = await executeAction({ type: 'run-shell', command: `(sleep 1; touch ${join(folder, 'late')}) & wait`, timeoutMs: 300 })
  expect(answer).toEqual({ ok: false, error: 'The command was ended because it took longer than 0.3 seconds.' })
})

it.each([
  ['Escape', ['cmd', 'hyper'], ['tell application "System Events" to key code (item 1 of argv as integer) using {command down}', '53']],
  ['ab', ['shift', 'fn'], ['tell application "System Events" to keystroke (item 1 of argv) using {shift down, function down}', 'a']],
  ['"', [], ['tell application "System Events" to keystroke (item 1 of argv)', '"']],
])('sends the key %s', (key, modifiers, script) => {
  expect(keyScript(key, modifiers)).toEqual(script)
})

it('keeps the volume within its range', () => {
  expect([101.6, -3, 49.5, Number.NaN].map(volumeOf)).toEqual([100, 0, 50, 0])
})

it('takes a program of this computer and starts it', async () => {
  const [program, mark] = [join(folder, 'Reader'), join(folder, 'started')]
  writeFileSync(program, `#!/bin/sh\ntouch ${mark}\n`)
  chmodSync(program, 0o755)
  core.answers.pick = [[program], []]
  const chosen = await pickLocalApp()
  expect([chosen, await pickLocalApp()]).toEqual([{ title: 'Reader', appPath: program, bundleId: null, iconPngBase64: null }, null])
  expect(await launchLocalApp({ title: 'Reader', appPath: program, bundleId: null })).toEqual({ ok: true })
  await vi.waitFor(() => expect(existsSync(mark)).toBe(true))

  writeFileSync(join(folder, 'org.reader.desktop'), '[Desktop Entry]\nName=My reader\nExec=reader\n')
  core.answers.pick = [[join(folder, 'org.reader.desktop')]]
  expect(await pickLocalApp()).toMatchObject({ title: 'My reader' })
  expect(await launchLocalApp({ title: 'Gone', appPath: null, bundleId: null })).toEqual({
    ok: false,
    error: 'No app path on the connected app.',
  })
})
