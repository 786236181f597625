import { expect, test } from 'vitest'
import { contextCutsNotice, partPhrase } from './cuts.ts'
import { fairShares, fitGroundingSources, fitRetrievalSources, packSources } from './fitSources.ts'
import { localPromptCharBudget, localRetrievalBudget } from './localWindow.ts'
import { cutToSize, promptSize } from './promptSize.ts'

const prose = (length: number) => 'words and more '.repeat(length / 15 + 1).slice(0, length)
const source = (length: number) => ({ title: '', docType: 'doc', text: prose(length) })

test('reckons what this device can read', () => {
  expect([localPromptCharBudget(8192), localPromptCharBudget(32_768, 3), localPromptCharBudget(1000)]).toEqual([20_384, 105_952, 0])
  expect([localRetrievalBudget(8192, 10_000), localRetrievalBudget(10 ** 9, 0)]).toEqual([10_605, 140_000])
})

test.each([
  ['prose keeps its length', 'Words that people write, one after the other.', 45, 45],
  ['ids take far more', '3f2b8c1e-77aa-4d02-9c11-0a5b6e7d8f90', 80, 130],
  ['Greek takes a token a letter', 'καλημέρα', 28, 28],
  ['Chinese too', '早上好', 10, 11],
  ['Russian half of it', 'доброе утро', 17, 18],
])('measures text as the model takes it: %s', (_, text, least, most) => {
  expect(promptSize(text)).toBeGreaterThanOrEqual(least)
  expect(promptSize(text)).toBeLessThanOrEqual(most)
  expect(promptSize(cutToSize(text, 10))).toBeLessThanOrEqual(10)
})

test('stops at the first source that does not fit and shortens only the very first', () => {
  const [small, large] = [source(100), source(5000)]
  expect(fitRetrievalSources([small, large, small], 1000)).toMatchObject({ kept: [small], dropped: 2, shortened: 0 })
  expect(fitRetrievalSources([large, small], 447)).toMatchObject({ kept: [], dropped: 2 })
  const { kept, shortened } = fitRetrievalSources([large, small], 448)
  expect([kept[0]?.text.length, shortened]).toEqual([400 + ' [shortened to fit]'.length, 1])
  expect(fitGroundingSources([large, small], 10).kept.map(({ text }) => text.length)).toEqual([1000])
  expect(packSources([source(9000), source(9000), source(10)], 6100)).toMatchObject({ dropped: 2 })
  expect(packSources([source(9000)], 0).dropped).toBe(0)
})

test.each([
  [
    [
      [100, 3],
      [1000, 2],
      [50, 1],
      [5000, 1],
    ],
    2000,
    [100, 1000, 50, 850],
  ],
  [
    [
      [5000, 2],
      [5000, 1],
      [0, 4],
      [9, 0],
    ],
    1000,
    [666, 333, 0, 0],
  ],
])('divides room fairly: %j', (parts, budget, expected) => {
  expect(
    fairShares(
      parts.map(([size = 0, weight = 0]) => ({ size, weight })),
      budget,
    ),
  ).toEqual(expected)
})

test('says what was left out', () => {
  expect(partPhrase({ total: 5, shortened: 2, omitted: 1 }, 'page', 'pages', 'left out')).toBe(
    '2 of 5 pages were shortened and 1 was left out',
  )
  expect(partPhrase({ total: 1, shortened: 1, omitted: 0 }, 'page', 'pages', 'left out')).toBe('1 of 1 page was shortened')
  expect(contextCutsNotice({ contextTokens: 4096, desk: { total: 3, shortened: 0, omitted: 0 } })).toBeNull()
  expect(contextCutsNotice({ contextTokens: 4096, retrieval: { total: 10, shortened: 0, omitted: 3 } })).toContain(
    'about 4k tokens at once, so 3 of 10 matching workspace items were left out.',
  )
})
