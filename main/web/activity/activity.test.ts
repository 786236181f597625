import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { runScript } from '../../localApps/script.ts'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform } from '../../platform/standIn.ts'
import { notePress, noteSwitch, readActivityLog, wipeActivityLog, writeActivityLog } from './log.ts'
import { setActivityTracking } from './tracker.start.ts'

// The system's own answer can only be had on one system.
vi.mock('../../localApps/script.ts', () => ({ runScript: vi.fn() }))

let workspace: TestDatabase
beforeEach(() => {
  vi.useFakeTimers()
  workspace = openTestDatabase()
  setPlatform(createStandInPlatform({ os: 'darwin' }))
})
afterEach(() => {
  setActivityTracking(false)
  workspace.end()
  vi.useRealTimers()
})

test('nothing is noted until the user wants it, and the oldest goes first', () => {
  notePress({ label: 'Mute', kind: 'key' })
  noteSwitch('Notes')
  expect(readActivityLog()).toEqual({ enabled: false, switches: [], presses: [] })
  setActivityTracking(true)
  notePress({ label: 'Mute', kind: 'key' })
  const switches = Array.from({ length: 5000 }, (_, ts) => ({ app: 'Mail', ts }))
  writeActivityLog({ ...readActivityLog(), switches })
  noteSwitch('Notes')
  const log = readActivityLog()
  expect([log.switches.length, log.switches.at(-1)?.app, log.presses.length]).toEqual([3000, 'Notes', 1])
  wipeActivityLog()
  expect(readActivityLog()).toEqual({ enabled: true, switches: [], presses: [] })
})

test('a program is noted when it comes to the front, ours never', async () => {
  const fronts = ['Notes', 'Notes', 'OmbrixDesk', 'Mail']
  vi.mocked(runScript).mockImplementation(async () => fronts.shift() ?? '')
  setActivityTracking(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(readActivityLog().switches.map(({ app }) => app)).toEqual(['Notes', 'Mail'])
})
