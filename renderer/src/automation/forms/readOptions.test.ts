import { expect, test } from 'vitest'
import { readOptions } from './readOptions.ts'

const before = [
  { id: 'a', label: 'Never' },
  { id: 'b', label: 'Often', color: 'red' },
]
test.each([
  ['a new name in its place', 'Never, Weekly', [], 'a Never,b Weekly', []],
  ['another order', 'Often, Never', [], 'b Often,a Never', []],
  ['one that nobody chose', 'Never', [], 'a Never', []],
  ['one that somebody chose', ' Never ,, Never', ['b'], 'a Never,b Often', ['Often']],
])('%s', (_, text, used, options, kept) => {
  const next = readOptions(text, before, new Set(used))
  expect([next.options.map(({ id, label }) => `${id} ${label}`).join(), next.kept]).toEqual([options, kept])
})
