import { expect, test } from 'vitest'
import { readOptions } from './readOptions.ts'

const before = [
  { id: 'a', label: 'Never' },
  { id: 'b', label: 'Often', color: 'red' },
]
test.each([
  ['a new name in its place', 'Never, Weekly', [], 'a Never,b Weekly', []],
  ['other capitals in its place', 'Never, OFTEN', ['b'], 'a Never,b OFTEN', []],
  ['another order', 'Often, Never', [], 'b Often,a Never', []],
  ['one that nobody chose', 'Never', [], 'a Never', []],
  ['one that somebody chose', ' Never ,, Never', ['b'], 'a Never,b Often', ['Often']],
])('%s', (_, text, used, options, kept) => {
  const next = readOptions(text, before, new Set(used))
  expect([next.options.map(({ id, label }) => `${id} ${label}`).join(), next.kept]).toEqual([options, kept])
})

test('an answer keeps its word when others are written over it, and a name keeps its comma', () => {
  const menu = [
    { id: 'a', label: 'Salad' },
    { id: 'b', label: 'Fish, chips' },
  ]
  const labelsOf = (text: string) => readOptions(text, menu, new Set(['b'])).options.map(({ label }) => label)
  const { options, kept } = readOptions('Salad, Soup', menu, new Set(['b']))
  expect([options.map(({ label }) => label), options[2], kept]).toEqual([['Salad', 'Soup', 'Fish, chips'], menu[1], ['Fish, chips']])
  expect(labelsOf('Fish, chips, Stew')).toEqual(['Fish, chips', 'Stew'])
})
