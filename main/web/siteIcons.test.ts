import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { getSiteIcon, parseDeclaredIcons } from './siteIcons.ts'

const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
const asked: string[] = []
const server = createServer((request, response) => {
  asked.push(`${request.headers.host?.split(':')[0]}${request.url}`)
  if (request.url === '/touch.png') response.end(png)
  else if (request.url === '/') response.end('<link rel=icon sizes=32x32 href=/small.png><link rel="apple-touch-icon" href=/touch.png>')
  // What a friendly site answers for everything it does not have.
  else response.end('<!doctype html>Nothing here')
})
let workspace: TestDatabase
let port = 0
beforeAll(async () => {
  workspace = openTestDatabase()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  port = (server.address() as AddressInfo).port
})
afterAll(() => {
  server.close()
  workspace.end()
})

test('the icon that a page names is fetched once and kept; a page in its place is none', async () => {
  const reach = { mayReach: () => true }
  const site = `http://127.0.0.1:${port}/a/page?x=1`
  expect(await getSiteIcon(site, false)).toBeNull()
  const [one, other] = await Promise.all([getSiteIcon(site, true, reach), getSiteIcon(site, true, reach)])
  expect(one).toBe(`data:image/png;base64,${png.toString('base64')}`)
  expect(other).toBe(one)
  expect(asked).toEqual(['127.0.0.1/favicon.ico', '127.0.0.1/', '127.0.0.1/touch.png'])
  expect(await getSiteIcon(site, false)).toBe(one)
  expect(asked).toHaveLength(3)
})

test('this computer is not asked for addresses that stand in content', async () => {
  asked.length = 0
  expect(await getSiteIcon(`http://localhost:${port}`)).toBeNull()
  expect(asked).toEqual([])
})

test('the best of the declared icons comes first', () => {
  const page = `<link rel="icon" href="a.ico"><link rel="mask-icon" href="m.svg"><link rel="stylesheet" href="s.css">
    <link rel="icon" sizes="32x32" href="b.png?x=1&amp;y=2"><link rel="apple-touch-icon" sizes="180x180" href="//cdn.example.org/c.png">`
  expect(parseDeclaredIcons(page, 'https://example.org/in/')).toEqual([
    'https://cdn.example.org/c.png',
    'https://example.org/in/b.png?x=1&y=2',
    'https://example.org/in/a.ico',
  ])
})
