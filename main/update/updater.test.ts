import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { forgetPrivacyPrefs, setPrivacyPrefs } from '../upkeep/privacy.ts'
import { isNewer } from './release.ts'
import { prepareBundle } from './replaceBundle.ts'
import { checkForUpdates, getCurrentUpdateState, installAutoUpdater, installUpdateAndRestart } from './updater.ts'

const INSTALLER = 'the new version'
const SUM = createHash('sha256').update(INSTALLER).digest('hex')
const COMPUTER = `${process.platform}-${process.arch}`
const FEED = 'https://downloads.test/updates/standard.json'

let workspace: TestDatabase
let core: StandIn
let pages: Record<string, () => Response>
let asked: string[]
const releaseOf = (version: string, url = 'https://downloads.test/new.run', sha256 = SUM) =>
  Response.json({ version, releaseNotes: 'Faster.', files: { [COMPUTER]: { url, sha256 } } })

beforeEach(() => {
  workspace = openTestDatabase()
  forgetPrivacyPrefs()
  core = createStandInPlatform({ folder: workspace.folder })
  setPlatform({ ...core, host: { ...core.host, packaged: true } })
  vi.stubEnv('OMBRIX_DOWNLOADS', 'https://downloads.test/')
  asked = []
  pages = { [FEED]: () => releaseOf('99.0.0'), 'https://downloads.test/new.run': () => new Response(INSTALLER) }
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address)
    const page = pages[address]
    if (!page) throw new TypeError('fetch failed')
    return page()
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  setPlatform(null)
  workspace.end()
})

const restarts = () => core.asked.filter(([what]) => what === 'life.replaceAndRestart')
const settled = () => vi.waitFor(() => expect(getCurrentUpdateState().kind).toMatch(/^(idle|none|ready|error)$/))
async function check() {
  checkForUpdates()
  await settled()
  return getCurrentUpdateState()
}

it('compares versions number by number', () => {
  expect([isNewer('4.10.0', '4.9.3'), isNewer('4.9', '4.9.0'), isNewer('4.9.3', '4.10')]).toEqual([true, false, false])
})

it('fetches a newer version, tells the windows, and starts it when the user says so', async () => {
  expect(await check()).toEqual({ kind: 'ready', version: '99.0.0', releaseNotes: 'Faster.' })
  const told = core.sent.filter(({ channel }) => channel === 'update:state').map(({ values }) => (values[0] as { kind: string }).kind)
  expect([...new Set(told)]).toEqual(['checking', 'available', 'downloading', 'ready'])
  // What is there already is not fetched again.
  await check()
  expect(asked.filter((address) => address.endsWith('.run'))).toHaveLength(1)

  installUpdateAndRestart()
  await vi.waitFor(() => expect(restarts()).toHaveLength(1))
  expect(readFileSync(String(restarts()[0]?.[1]), 'utf8')).toBe(INSTALLER)
})

it.each([
  ['another checksum', () => releaseOf('99.0.0', undefined, 'f'.repeat(64)), 'The download is not the released file. It was deleted.'],
  ['an open connection', () => releaseOf('99.0.0', 'http://downloads.test/new.run'), 'The update is not offered over a secure connection.'],
  [
    'a way to an open connection',
    () => new Response(null, { status: 302, headers: { location: 'http://downloads.test/' } }),
    'The update is not offered over a secure connection.',
  ],
  ['no version file', () => new Response('', { status: 404 }), 'The download server answered with 404.'],
  ['a page instead of one', () => new Response('<p>'), 'The version file could not be read.'],
  ['a version that is a path', () => releaseOf('../../99'), 'The version file could not be read.'],
])('refuses %s', async (_, page, message) => {
  pages[FEED] = page
  expect(await check()).toEqual({ kind: 'error', message })
  expect(existsSync(join(workspace.folder, 'updates/ombrixdesk-99.0.0.run'))).toBe(false)
})

it('does not start a file that was changed after its download', async () => {
  await check()
  writeFileSync(join(workspace.folder, 'updates/ombrixdesk-99.0.0.run'), 'something else')
  installUpdateAndRestart()
  await vi.waitFor(() => expect(getCurrentUpdateState().kind).toBe('error'))
  expect(restarts()).toEqual([])
})

it('says nothing of a failure that nobody waits for, and stays silent while the switch is off', async () => {
  vi.useFakeTimers()
  pages = {}
  setPrivacyPrefs({ autoUpdateChecks: false })
  const end = installAutoUpdater()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(asked).toEqual([])
  setPrivacyPrefs({ autoUpdateChecks: true })
  await core.emit('wake')
  await vi.advanceTimersByTimeAsync(0)
  expect([asked, getCurrentUpdateState()]).toEqual([[FEED], { kind: 'idle' }])
  end()
})

it.each([
  ['without a download host', { OMBRIX_DOWNLOADS: '' }],
  ['in a preview', { OMBRI_APP: 'preview4' }],
])('looks for nothing %s', async (_, env) => {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  expect([await check(), asked]).toEqual([{ kind: 'idle' }, []])
})

it('replaces a bundle in place once this process has ended, and leaves it when the download is none', async () => {
  const program = join(workspace.folder, "Ann's Desk.app/Contents/MacOS/desk")
  const lay = async (folder: string, words: string) => {
    mkdirSync(join(folder, 'Contents/MacOS'), { recursive: true })
    writeFileSync(join(folder, 'Contents/MacOS/desk'), words)
  }
  await lay(join(workspace.folder, "Ann's Desk.app"), 'old')
  await expect(prepareBundle('archive', program, async () => {})).rejects.toThrow('The download holds no application.')
  const install = await prepareBundle('archive', program, (_, folder) => lay(join(folder, 'Desk.app'), 'new'))
  expect(readFileSync(program, 'utf8')).toBe('old')
  // Opening is the last step; there is no such program away from macOS.
  spawnSync(install)
  expect([readFileSync(program, 'utf8'), existsSync(install)]).toEqual(['new', false])
})
