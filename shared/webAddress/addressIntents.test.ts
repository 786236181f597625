import { expect, test } from 'vitest'
import { listAddressBarIntents, rankWidgetsByTitle, suggestAddressBarIntents, type TitledTarget } from './addressIntents.ts'

const desk = (title: string): TitledTarget => ({ kind: 'desk', id: title, title })

test('titles are ranked by how much of them is meant', () => {
  const titles = ['Q3 plan', 'Planning board', 'Plan', 'Roadmap for Q3'].map(desk)
  expect(rankWidgetsByTitle('plan', titles).map(({ title }) => title)).toEqual(['Plan', 'Planning board', 'Q3 plan'])
  expect(rankWidgetsByTitle('road map', titles)).toEqual([])
})

test.each<[string, string]>([
  ['example.com', 'url ask'],
  ['go to studio', 'goto ask'],
  ['open example.com/a', 'url ask'],
  ['search for kiln wiring', 'search ask'],
  ['what is due today?', ''],
  ['two\nlines', ''],
  ['kiln wiring', 'ask search'],
  ['javascript:alert(1)', 'ask search'],
])('"%s" means %s', (text, kinds) => {
  const found = suggestAddressBarIntents(text, [desk('Studio opening')], { chatFirst: true })
  expect(found.map(({ kind }) => kind).join(' ')).toBe(kinds)
})

test.each<[string, string]>([
  ['example.com', 'url search ask'],
  ['127.0.0.1:8080', 'url search ask'],
  ['4711', 'search ask'],
  ['12.5', 'search ask'],
  ['open studio', 'goto ask search'],
  ['what is due today?', 'ask search'],
  ['studio OPENING', 'goto search ask'],
  ['opening', 'search ask goto'],
  ['kiln wiring', 'search ask'],
  [' ', ''],
])('all choices for "%s": %s', (text, kinds) => {
  const found = listAddressBarIntents(text, [desk('Studio opening')])
  expect(found.map(({ kind }) => kind).join(' ')).toBe(kinds)
})
