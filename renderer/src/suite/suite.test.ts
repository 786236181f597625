import { afterEach, expect, test, vi } from 'vitest'
import { NAV_SECTIONS } from '../lib/catalogue/navSections.ts'
import { isSectionReady } from '../lib/catalogue/readySections.ts'
import { SUITE_PRODUCTS } from '../lib/catalogue/suite.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { shownVotes, useFeatureVotes } from './featureVotes.ts'
import { greetingAt } from './greeting.ts'
import { readinessOf } from './products.ts'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  [11, 'Good morning'],
  [12, 'Good afternoon'],
  [17, 'Good afternoon'],
  [18, 'Good evening'],
])('at %i o’clock: %s', (hour, words) => expect(greetingAt(hour)).toBe(words))

test('a vote counts here at once, then as the service counts it', async () => {
  const votes = useFeatureVotes.getState
  const shown = () => shownVotes(votes(), 'kiln')
  await votes().toggle('kiln')
  expect(shown()).toBe(1)
  expect(localStorage.getItem('zv.featureVotes.mine')).toBe('{"kiln":true}')

  takeServiceAddress('http://service.test/')
  useAccountStore.setState({ sessionToken: 'token' })
  const answers = [
    { ok: true, counts: { kiln: 0 }, mine: ['glaze'] },
    { ok: true, count: 4 },
  ]
  const fetch = vi.fn(async (..._: unknown[]) => Response.json(answers.shift()))
  vi.stubGlobal('fetch', fetch)
  await votes().load()
  expect(votes().mine).toEqual({ kiln: true, glaze: true })
  const taken = votes().toggle('kiln')
  expect(shown()).toBe(0)
  await taken
  expect(shown()).toBe(4)
  expect(fetch.mock.lastCall).toMatchObject(['http://service.test/features/kiln/vote', { method: 'DELETE' }])

  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(null, { status: 404 })),
  )
  await votes().load()
  await votes().load()
  expect(globalThis.fetch).toHaveBeenCalledTimes(1)
})

test('every product and every place of the menus leads somewhere', () => {
  import.meta.glob('../**/{screens,editors}.tsx', { eager: true })
  expect(SUITE_PRODUCTS.filter((product) => readinessOf(product) !== 'ready').map(({ key }) => key)).toEqual([])
  const places = (['ombridesk', 'ombripeople', 'zuderuvoze', 'office'] as const).flatMap((segment) =>
    NAV_SECTIONS[segment].filter((section) => !isSectionReady(segment, section)).map(({ key }) => `${segment}/${key}`),
  )
  expect(places).toEqual([])
})
