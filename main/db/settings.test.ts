import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { closeDb } from './database.ts'
import * as session from './session.ts'
import * as settings from './settings.ts'
import { onFileSetAside, resolveUserDataDir, setUserDataDir } from './userData.ts'

let folder: string
let platform: StandIn
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ombrix-settings-'))
  setUserDataDir(folder)
  platform = createStandInPlatform()
  setPlatform(platform)
  restart()
})
afterEach(() => {
  closeDb()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})
function restart(): void {
  settings.forgetSettings()
  session.forgetSession()
  settings.setLocalModelReadinessProbe(() => 'absent')
}
const written = (name: string) => readFileSync(join(folder, name), 'utf8')

test('keys are sealed, survive a restart and are refused without a keyring', async () => {
  vi.stubEnv('OPENAI_API_KEY', ' from-outside ')
  await settings.setSecret('anthropic', 'sk-very-secret')
  restart()
  expect(await settings.getKeyHint('anthropic')).toEqual({ hasKey: true, last4: 'cret' })
  expect([await settings.resolveAnthropicKey(), await settings.resolveOpenAIKey(), await settings.resolvePexelsKey()]).toEqual([
    'sk-very-secret',
    'from-outside',
    null,
  ])
  expect(written('secrets.json')).not.toContain('very')
  platform.secretsAvailable = false
  const before = written('secrets.json')
  await expect(settings.setSecret('tenor', 'plain')).rejects.toThrow('was not saved')
  await expect(session.saveSession('token')).rejects.toThrow('OS secure storage is unavailable')
  expect([written('secrets.json'), readdirSync(folder)]).toEqual([before, ['secrets.json']])
  platform.secretsAvailable = true
  await settings.setSecret('anthropic', '')
  expect(await settings.getKeyHint('anthropic')).toEqual({ hasKey: false, last4: null })
})

test('AI moves to this device once the model is there, unless the user chose in between', () => {
  expect([settings.getAiMode(), settings.localAiMigrationPending()]).toEqual(['auto', true])
  restart()
  expect(settings.completeLocalAiMigration()).toBe(true)
  expect(settings.getLocalAiIntro()).toEqual({ pending: true, from: 'auto', mode: 'local' })
  expect(settings.completeLocalAiMigration()).toBe(false)

  writeFileSync(join(folder, 'secrets.json'), '{"aiMode":"auto"}')
  restart()
  settings.setAiMode('byok')
  settings.setAiMode('nonsense')
  expect([settings.completeLocalAiMigration(), settings.getAiMode()]).toEqual([false, 'byok'])
})

test('a damaged settings file is set aside and told, and what is saved next is not written over it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await settings.setSecret('anthropic', 'sk-first')
  const damaged = written('secrets.json').slice(0, -8)
  writeFileSync(join(folder, 'secrets.json'), damaged)
  restart()
  const told: string[] = []
  const stop = onFileSetAside(({ name, keptAs }) => void told.push(name, readFileSync(keptAs, 'utf8')))
  await settings.setSecret('openai', 'sk-second')
  stop()
  expect(told.slice(-2)).toEqual(['secrets.json', damaged])
  expect(JSON.parse(written('secrets.json')).secrets).toHaveProperty('openai')
})

test('unknown values are neither stored nor read', () => {
  writeFileSync(
    join(folder, 'secrets.json'),
    '{"aiMode":"byok","aiFeatureRoutes":{"a":"local","b":"moon"},"contentWriting":5,"keepAppsSignedIn":true}',
  )
  restart()
  settings.setOpenAIModels({ fast: 'a b', best: 'gpt-5.5' })
  settings.setOpenAIModels({ standard: 'm:1' })
  expect([settings.getAiFeatureRoutes(), settings.getContentWriting(), settings.getKeepAppsSignedIn(), settings.getOpenAIModels()]).toEqual(
    [{ a: 'local' }, null, true, { best: 'gpt-5.5', standard: 'm:1' }],
  )
  writeFileSync(join(folder, 'secrets.json'), '{"aiMo')
  restart()
  expect(settings.getAiMode()).toBe('auto')
})

test('a launch forgets the session but not the address', async () => {
  await session.saveSession('token', 'ada@example.org')
  await session.saveSession('token 2')
  restart()
  expect(await session.loadAccountState()).toEqual({ sessionToken: 'token 2', skippedAt: null, cachedEmail: 'ada@example.org' })
  expect(session.localActor()).toBe('user:ada@example.org')
  expect([session.clearSessionForNewLaunch(), session.clearSessionForNewLaunch()]).toEqual([{ hadSession: true }, { hadSession: false }])
  expect(await session.loadAccountState()).toEqual({ sessionToken: null, skippedAt: null, cachedEmail: 'ada@example.org' })
  expect([session.localActor(), session.getActiveOrgId()]).toEqual(['user:local', 'personal'])
  session.setActiveOrgId('team')
  closeDb()
  expect(session.getActiveOrgId()).toBe('team')
  session.setPeopleDirectory([{ accountId: 'a', name: 'Ada' }, { handle: 'nobody' }, null])
  expect(session.listPeopleDirectory()).toEqual([{ accountId: 'a', handle: 'Ada', firstName: null, lastName: null, role: '' }])
})

test.each([
  { there: [], dir: 'ombrix', outcome: 'default' },
  { there: ['Vellicor'], dir: 'ombrix', outcome: 'migrated' },
  { there: ['Zorvane', 'Vellicor'], dir: 'ombrix', outcome: 'migrated', left: ['Vellicor'] },
  { there: ['Zorvane', 'ombrix'], dir: 'Zorvane', outcome: 'both-exist' },
  { there: ['Zorvane'], refuse: true, dir: 'Zorvane', outcome: 'rename-failed' },
  { there: ['Zorvane'], empty: true, dir: 'Zorvane', outcome: 'rolled-back' },
])('with $there the data folder is $dir ($outcome)', ({ there, dir, outcome, refuse, empty, left }) => {
  const folders = new Set(there.map((name) => `/${name}`))
  const choice = resolveUserDataDir(
    '',
    {
      exists: (path) => folders.has(path),
      rename(from, to) {
        if (refuse) throw new Error('refused')
        folders.delete(from)
        folders.add(to)
      },
      isNonEmpty: () => !empty,
      linkBack() {
        throw new Error('no links here')
      },
    },
    (...parts) => parts.join('/'),
  )
  expect(choice).toEqual({ dir: `/${dir}`, outcome })
  if (left) expect([...folders]).toEqual([...left.map((name) => `/${name}`), '/ombrix'])
})
