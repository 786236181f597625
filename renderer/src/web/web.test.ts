import { expect, test } from 'vitest'
import type { GuestPane } from '../lib/guests/panes.ts'
import { unreadOf } from './apps/unread.ts'
import { shortForm, whereTo } from './view/AddressField.tsx'
import { createHistoryAdmission } from './view/admission.ts'
import { answerSiteKey } from './view/siteKeys.ts'
import { listSuggestions } from './view/suggestions.ts'

test('a visit counts once, until some time has passed', () => {
  const { admit, forget } = createHistoryAdmission({ trackedWidgets: 2, recentUrls: 2, stationaryMs: 100, revisitMs: 10 })
  const visits: [surface: string, url: string, at: number, admitted: boolean][] = [
    ['w', 'a', 0, true],
    ['w', 'a', 99, false],
    ['w', 'a', 100, true],
    ['w', 'b', 101, true],
    ['w', 'a', 105, false],
    ['w', 'a', 110, true],
    ['w', 'c', 111, true],
    // Only the last two addresses are remembered, and the last two surfaces.
    ['w', 'b', 111, true],
    ['x', 'a', 112, true],
    ['y', 'a', 112, true],
    ['w', 'b', 113, true],
    ['', 'b', 113, true],
  ]
  for (const [widgetId, url, at, admitted] of visits)
    expect([widgetId, url, at, admit({ widgetId, url }, at)]).toEqual([widgetId, url, at, admitted])
  forget('w')
  expect(admit({ widgetId: 'w', url: 'b' }, 114)).toBe(true)
})

test.each([
  ['  ', null],
  ['example.org/a b', 'https://duckduckgo.com/?q=example.org%2Fa%20b'],
  ['example.org/a', 'https://example.org/a'],
  ['localhost:80/x', 'http'],
  ['HTTP://example.org', 'http://example.org/'],
  ['budget.xlsx', 'https://duckduckgo.com/?q=budget.xlsx'],
  ['kiln repair', 'https://duckduckgo.com/?q=kiln%20repair'],
])('%j goes to %s', (typed, to) => {
  const found = whereTo(typed, 'duckduckgo')
  expect(to === 'http' ? found?.startsWith('http') : found).toBe(to === 'http' ? true : to)
})

test('an address shows whose it is, however much stands before that', () => {
  expect(shortForm('https://www.kilns.example/glazes/')).toBe('kilns.example/glazes')
  expect(shortForm('https://www.bank.example.account.check.somebody-else.example/sign-in')).toMatch(/^….*somebody-else\.example\/sign-in$/)
})

test('keys of a browser act on the site, and all others are shortcuts of the application', () => {
  const done: unknown[] = []
  const pane = { go: (step: string) => done.push(step), print: () => done.push('print'), zoom: (step: number) => done.push(step) }
  const press = (key: string, hasField = true) =>
    answerSiteKey(pane as unknown as GuestPane, key, { goToAddress: () => hasField, find: () => done.push('find') })
  expect(['A-ArrowLeft', 'F5', 'C-f', 'C-p', 'C-=', 'C-0', 'C-l'].every((key) => press(key))).toBe(true)
  expect(done).toEqual(['back', 'reload', 'find', 'print', 1, 0])
  expect([press('C-k'), press('Escape'), press('C-l', false)]).toEqual([false, false, false])
})

test('an outer label already counts what it holds', () => {
  const label = (text: string, holds = false) => ({ label: text, holds })
  expect(unreadOf([label('Inbox, 1,012 unread', true), label('Ann, 12 unread'), label('Bo, 1000 unread')])).toBe(1012)
  expect(unreadOf([label('Ann, 2 unread'), label('Bo, 3 Unread')])).toBe(5)
  expect(unreadOf([])).toBeNull()
})

test('the address field proposes what Enter does, then pages seen before, then places', () => {
  const page = (url: string, title: string) => ({ url, title, host: null, visitCount: 1 })
  const seen = [
    page('https://kiln.example/', 'Kiln works'),
    page('https://kiln.example/glazes', 'Glazes'),
    page('https://bank.example/', 'Bank'),
  ]
  const desk = { kind: 'desk' as const, id: 'd', title: 'Kiln repair' }
  const shown = (typed: string) =>
    listSuggestions(typed, seen, [desk]).map((row) =>
      row.kind === 'goto' ? row.target.id : 'url' in row ? `${row.kind} ${row.url}` : row.kind,
    )
  expect(shown('kiln')).toEqual(['search kiln', 'page https://kiln.example/', 'page https://kiln.example/glazes', 'ask', 'd'])
  expect(shown('kiln.example')).toEqual(['url https://kiln.example/', 'page https://kiln.example/glazes', 'search kiln.example', 'ask'])
  expect(shown('')).toEqual(seen.map(({ url }) => `page ${url}`))
})
