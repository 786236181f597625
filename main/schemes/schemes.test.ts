import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pageHostOf } from '../../shared/customWidgets/pageHost.ts'
import { createNode } from '../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { createWidgetFile } from '../db/widgetFiles.ts'
import { createWidget } from '../db/widgets.ts'
import type { AddressRequest } from '../platform/contract.ts'
import { bridgeScript, composeCustomWidgetDocument } from '../web/customWidget/document.ts'
import { serveDevFile, serveWidgetDocument } from './schemes.ts'

let database: TestDatabase
beforeAll(() => {
  database = openTestDatabase()
  const taskId = createNode({ kind: 'task', title: 'Desk' }).id
  const add = (id: string, kind: string, content: string) => createWidget({ id, taskId, kind, title: '', content })
  add('note', 'note', '{}')
  add('broken', 'custom', '{')
  add('empty', 'custom', '{"code":" "}')
  add('built', 'custom', JSON.stringify({ code: '<p>Hi</p>', net: 'true', state: { text: '</script>' } }))
})
afterAll(() => database.end())

const request = (host: string, path = '/', query = ''): AddressRequest => ({
  scheme: '',
  host,
  path,
  query: new URLSearchParams(query),
  range: null,
})

test.each([
  ['', 400],
  ['gone', 404],
  ['note', 403],
  ['broken', 422],
  ['empty', 404],
])('the widget "%s" answers %i', async (id, status) => {
  expect((await serveWidgetDocument(request(id))).status).toBe(status)
})

test('a built widget carries its state safely, and the text "true" opens no network', async () => {
  const { headers, body } = await serveWidgetDocument(request('built', '/', 'dark=1'))
  expect(headers['Content-Security-Policy']).toContain("connect-src 'none'")
  expect(body).toContain('color-scheme:dark')
  expect(String(body).match(/<\/script>/g)).toHaveLength(1)
})

test('a widget that only stands in Files has its page too', async () => {
  const { id } = createWidgetFile({ kind: 'custom', title: 'Tool', content: '{"code":"<p>From a file</p>"}' })
  expect(await serveWidgetDocument(request(pageHostOf(`wf:${id}`)))).toMatchObject({
    status: 200,
    body: expect.stringContaining('From a file'),
  })
})

test('the preamble goes into the head of the page, not into a word about it', () => {
  const page = composeCustomWidgetDocument({ code: '<!-- <head> --><html><HEAD lang="x"><title>T</title></head></html>' })
  expect(page.indexOf('<HEAD lang="x"><meta charset="utf-8">')).toBeGreaterThan(0)
  expect(composeCustomWidgetDocument({ code: '<header>Hi</header>' })).toMatch(/^<!doctype html>/)
})

test('the frame has one object that keeps, copies and formats', () => {
  const sent: unknown[] = []
  const window: Record<string, unknown> = {}
  const page = {
    window,
    parent: { postMessage: (message: unknown) => sent.push(message) },
    document: { documentElement: { scrollHeight: 40 } },
    MutationObserver: class {
      observe() {}
    },
    addEventListener() {},
    setTimeout,
    clearTimeout,
  }
  runInNewContext(bridgeScript('{"a":1}', '[]').replace(/<\/?script>/g, ''), page)
  const ombri = window.ombri as {
    getState(): { a: number }
    requestHeight(px: unknown): void
    csv: { parse(text: string): string[][]; format(rows: string[][]): string }
    fmt: { duration(minutes: number): string }
    geo: { project(at: { lat: number; lon: number }, zoom: number): { y: number } }
  }
  ombri.getState().a = 2
  expect(ombri.getState().a).toBe(1)
  const row = 'x,"a, ""b""\nc"'
  expect(ombri.csv.format(ombri.csv.parse(row))).toBe(row)
  expect([ombri.fmt.duration(135), ombri.fmt.duration(-5)]).toEqual(['2 h 15 min', '0 min'])
  expect(ombri.geo.project({ lat: 90, lon: 0 }, 3).y).toBe(0)
  ombri.requestHeight(12000.4)
  ombri.requestHeight('x')
  expect(sent).toEqual([{ __ombri: 1, type: 'height', payload: 4000 }])
})

test('development media cannot be left by an encoded step up', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-dev-'))
  mkdirSync(join(folder, 'Mock Videos'))
  writeFileSync(join(folder, 'secrets.txt'), '')
  expect((await serveDevFile(folder)(request('mock-videos', '/..%2Fsecrets.txt'))).status).toBe(403)
})
