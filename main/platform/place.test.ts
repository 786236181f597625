import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { takePlace } from './place.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-place-'))
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('one of many simultaneous starts wins, over the socket of a dead one, and hears the others', async () => {
  writeFileSync(join(folder, 'place.sock'), '')
  const heard: string[] = []
  const starts = await Promise.all(['a', 'b', 'c', 'd'].map((name) => takePlace(folder, [name], (items) => heard.push(...items))))
  const winners = starts.filter((place) => place !== null)
  expect(winners).toHaveLength(1)
  expect(heard).toHaveLength(3)

  // What is opened while the first one closes must not be lost with it.
  winners[0]?.close()
  let taken = false
  const next = takePlace(folder, ['e'], () => {}).then((place) => {
    taken = true
    return place
  })
  await new Promise((done) => setTimeout(done, 100))
  expect(taken).toBe(false)
  winners[0]?.leave()
  expect(await next).not.toBeNull()
  expect(heard).toHaveLength(3)
})

test.skipIf(process.platform === 'win32')('a data folder that others could enter is closed to them', async () => {
  mkdirSync(folder, { recursive: true })
  chmodSync(folder, 0o755)
  const place = await takePlace(folder, [], () => {})
  place?.leave()
  expect(statSync(folder).mode & 0o777).toBe(0o700)
})

test('an application that is too busy to answer keeps its place', async () => {
  mkdirSync(folder, { recursive: true })
  const busy = createServer(() => {})
  await new Promise<void>((done) => busy.listen(join(folder, 'place.sock'), done))
  const start = () => takePlace(folder, [], () => {}, 20)
  await expect(start()).rejects.toThrow('does not answer')
  await expect(start()).rejects.toThrow('does not answer')
  busy.close()
})
