import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { isPublicAddress, leadsOutside } from './outside.ts'
import { imageNameFromUrl, ingestImageFromUrl } from './webPictures.ts'

const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
const jpeg = Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 0])
const pages: Record<string, [type: string, body: Buffer | string, status?: number, more?: Record<string, string>]> = {
  '/cat%20photo.JPG': ['image/jpeg', png],
  '/chart.php': ['application/octet-stream', png],
  '/download': ['image/jpeg', jpeg],
  '/moved': ['text/plain', '', 302, { location: '/pictures/tower.jpeg' }],
  '/pictures/tower.jpeg': ['image/jpeg', jpeg],
  '/fake.png': ['image/png', '<!DOCTYPE html><html>'],
  '/page': ['text/html; charset=utf-8', '<html>'],
  '/letter.pdf': ['application/pdf', '%PDF'],
  '/odd': ['application/octet-stream', 'abc'],
  '/huge.png': ['image/png', png, 200, { 'content-length': String(26 * 1024 * 1024) }],
  '/none': ['image/png', png, 404],
}
const server = createServer((request, response) => {
  const [type, body, status = 200, more = {}] = pages[request.url ?? ''] ?? ['text/plain', '', 500]
  response.writeHead(status, { 'content-type': type, ...more }).end(body)
})
let workspace: TestDatabase
let site = ''
beforeAll(async () => {
  workspace = openTestDatabase()
  setPlatform(createStandInPlatform())
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.close()
  workspace.end()
})
const take = (path: string) => ingestImageFromUrl(site + path, { mayReach: () => true })

test.each([
  ['/cat%20photo.JPG', 'cat photo.JPG', 'image/png'],
  ['/chart.php', 'chart.png', 'image/png'],
  ['/download', /^image-\d+\.jpg$/, 'image/jpeg'],
  ['/moved', 'tower.jpeg', 'image/jpeg'],
])('%s is stored as %s', async (path, name, mimeType) => {
  const taken = await take(path)
  expect(taken).toMatchObject({ ok: true, file: { mimeType } })
  expect('file' in taken && taken.file.originalName).toMatch(name)
})

test.each([
  ['/fake.png', 'That address returned a web page, not an image.'],
  ['/page', 'That address is a web page, not an image.'],
  ['/letter.pdf', 'That address returned application/pdf, not an image.'],
  ['/odd', 'That address did not return an image.'],
  ['/huge.png', 'The image is too large to attach (over 25 MB).'],
  ['/none', 'The image could not be fetched (404).'],
])('%s is refused', async (path, error) => expect(await take(path)).toEqual({ ok: false, error }))

test('data addresses are decoded, and other things refused', async () => {
  expect(await ingestImageFromUrl(`data:image/png;base64,${png.toString('base64')}`)).toMatchObject({ ok: true })
  const svg = await ingestImageFromUrl('data:image/svg+xml,<?xml version="1.0"?><!-- 100% --><svg xmlns="x">%C3%A9</svg>')
  expect(svg).toMatchObject({ ok: true, file: { mimeType: 'image/svg+xml', ext: '.svg', sizeBytes: 57 } })
  const refusals = ['data:text/plain;base64,eA==', 'ftp://example.org/a.png', `${site}/cat%20photo.JPG`]
  for (const address of refusals) expect(await ingestImageFromUrl(address), address).toMatchObject({ ok: false })
  expect(imageNameFromUrl('https://example.org/..%2F..%2Fetc%2Fpasswd.png', 'image/png', 1)).toBe('.._.._etc_passwd.png')
})

test('only public addresses are outside', async () => {
  const inside = [
    '127.0.0.1',
    '10.1.2.3',
    '192.168.0.9',
    '169.254.169.254',
    '0.0.0.0',
    '::1',
    '::ffff:10.0.0.1',
    'fe80::1',
    'fd00::1',
    'name',
  ]
  expect(inside.filter(isPublicAddress)).toEqual([])
  expect(['93.184.216.34', '2606:2800:220:1::1'].filter(isPublicAddress)).toHaveLength(2)
  const names = [
    'http://localhost/',
    'http://router.localhost:81/',
    'http://router.localhost./',
    'http://0x7f.1/',
    'http://[::ffff:a00:1]/',
  ]
  expect(await Promise.all(names.map((name) => leadsOutside(new URL(name))))).toEqual(names.map(() => false))
})
