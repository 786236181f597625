import { expect, test } from 'vitest'
import { equivalentEmbedFor } from '../../../shared/webAddress/equivalents.ts'
import { frameVerdict } from '../../../shared/webAddress/frames.ts'
import { availableShows, decideShow } from '../../../shared/webAddress/siteShows.ts'
import { checkFromShot, SitePreviewer } from './previewer.ts'
import type { PageShot } from './visitSite.ts'

const csp = (sources: string) => ({ 'Content-Security-Policy': `default-src 'self'; frame-ancestors ${sources}` })
const ours = 'https://share.example'

test.each([
  [{}, 'allowed'],
  [{ 'x-frame-options': 'SameOrigin' }, 'refused'],
  [{ 'x-frame-options': 'ALLOWALL' }, 'allowed'],
  [csp("'none'"), 'refused'],
  [csp(''), 'refused'],
  [{ ...csp('*'), 'x-frame-options': 'DENY' }, 'allowed'],
  [csp('https:'), 'allowed'],
  [csp('*.example'), 'allowed'],
  [csp('share.example:8080'), 'refused'],
  [{ 'content-security-policy': ['frame-ancestors *', "frame-ancestors 'none'"] }, 'refused'],
])('headers %j: %s', (headers, verdict) => expect(frameVerdict(headers, ours)).toBe(verdict))

const shot = (given: Partial<PageShot> = {}): PageShot => ({
  status: 200,
  headers: {},
  finalUrl: 'https://www.kiln.example/a',
  title: 'Kilns',
  jpeg: new Uint8Array(3),
  width: 4,
  height: 3,
  error: null,
  frame: { status: 200, headers: {}, refused: true },
  ...given,
})

test.each([
  [{}, ['picture', 'link'], null],
  [{ frame: { status: 200, headers: {}, refused: false } }, ['live', 'picture', 'link'], null],
  [{ status: 429 }, ['link'], 'kiln.example turned the visit away (too many visits). Try again later.'],
  [{ title: ' Just a moment…' }, ['link'], 'kiln.example asked for a human check, so no picture could be taken.'],
  [{ status: null, jpeg: null, error: 'timed out' }, ['link'], 'kiln.example could not be loaded (timed out).'],
])('a visit that gave %j can be shown as %j', (given, shows, refusal) => {
  const check = checkFromShot('https://kiln.example', shot(given), ours, 1)
  expect([availableShows(check), check.refusal, decideShow(check, 'picture')]).toEqual([shows, refusal, refusal ? 'link' : 'picture'])
})

test('three sites are visited at once, each once, and again only after a while', async () => {
  const visits: string[] = []
  const open: (() => void)[] = []
  let now = 0
  const visit = async (url: string) => {
    visits.push(url)
    await new Promise<void>((done) => open.push(done))
    return shot()
  }
  const previewer = new SitePreviewer(visit, { now: () => now, ttlMs: 100 })
  const size = { width: 800, height: 600 }
  const all = ['a', 'b', 'c', 'd', 'a'].map((url) => previewer.check(url, size, ours))
  expect([visits, previewer.pending()]).toEqual([['a', 'b', 'c'], 4])
  open.shift()?.()
  await all[0]
  await expect.poll(() => visits).toEqual(['a', 'b', 'c', 'd'])
  for (const done of open.splice(0)) done()
  await Promise.all(all)
  await previewer.check('a', size, ours)
  expect(visits).toHaveLength(4)
  now = 101
  expect(previewer.peek('a', size, ours)).toBeNull()
})

test('pages on markets have a widget that tells the same', () => {
  expect(equivalentEmbedFor('finviz.com/map.ashx?t=sec')?.label).toBe('TradingView stock heat map')
  expect(equivalentEmbedFor('https://finviz.com/quote')).toBeNull()
})
