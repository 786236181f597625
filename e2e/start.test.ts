import { spawnSync } from 'node:child_process'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.end())

test('the page talks to its core, and a wrong argument gets one plain sentence', async () => {
  const { page } = application
  expect(await page.evaluate('api.nodes.list()')).toBeInstanceOf(Array)
  const refusal = await page.evaluate('api.nodes.get(5).catch((error) => error.message)')
  expect(refusal).toBe('"nodes:get" was called with the wrong arguments: parameter 1 should be a string, but got number.')
})

test('a second start hands its arguments over and ends', async () => {
  const before = application.log()
  const second = spawnSync(process.execPath, ['tools/start.mjs', 'ombrix://meet?room=meet-a-b'], {
    env: { ...process.env, ZV_TEST_USER_DATA: application.folder, OMBRIX_HEADLESS: '1' },
    encoding: 'utf8',
    timeout: 30_000,
  })
  expect(second.status).toBe(0)
  expect(second.stdout).not.toContain('window ready')
  expect(application.log().startsWith(before)).toBe(true)
})

test('what was written last is there after quitting at once, and a damaged workspace comes back from its backup', async () => {
  const { page, folder } = application
  const title = 'Written just before the end'
  await page.evaluate(`api.nodes.create({ kind: 'task', title: '${title}' })`)
  expect(await application.stop()).toBe(0)
  application = await startApplication({ folder })
  const titles = () => application.page.evaluate('api.nodes.list().then((nodes) => nodes.map((node) => node.title))')
  expect(await titles()).toContain(title)

  await application.page.evaluate('api.backup.snapshotBeforeSyncResume()')
  await application.stop()
  writeFileSync(join(folder, 'zorvane.db'), 'not a database at all'.repeat(500))
  application = await startApplication({ folder })
  expect(await titles()).toContain(title)
  expect(readdirSync(join(folder, 'damaged'))).not.toHaveLength(0)
})
