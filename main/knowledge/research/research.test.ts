import { expect, test } from 'vitest'
import { createNode } from '../../db/nodes.ts'
import { openTestDatabase } from '../../db/testing.ts'
import { createWidgetFile } from '../../db/widgetFiles.ts'
import { createWidget } from '../../db/widgets.ts'
import { proposeContext } from './context.ts'
import { deriveQuery } from './index.ts'

test.each([
  ['Can you build me a table of the best running shoes under $100', 'best running shoes under $100'],
  ['make a tracker', 'tracker'],
  ['build analytics dashboard for sales', 'analytics dashboard for sales'],
  ['compare data table', 'compare data'],
  ['please help me to create a list of kiln makers in Norway.', 'kiln makers in Norway.'],
  ['What does a kiln cost?', 'What does a kiln cost?'],
  ['', ''],
])('"%s" searches for "%s"', (request, query) => {
  expect(deriveQuery(request)).toBe(query)
})
test('a long request ends with a whole word', () => {
  expect(deriveQuery('kiln '.repeat(90), ['Offers'])).toMatch(/^(?:kiln )+kiln$/)
  expect(deriveQuery('prices of these', ['Harbour ', ''])).toBe('prices of these Harbour')
})

test('what belongs to a request is offered, that of the open desk first', () => {
  const workspace = openTestDatabase()
  const { id: desk } = createNode({ kind: 'task', title: 'Studio' })
  const note = (title: string, content: string, taskId = desk) => createWidget({ taskId, kind: 'note', title, content })
  note('Glasur für Müller', 'blue')
  note('Shopping', 'Bread for Müller')
  note('Supplies', 'Müller wants the glasur in blue')
  const file = createWidgetFile({ kind: 'note', title: 'Müller', content: 'Lives in Bern' })
  const found = proposeContext({ prompt: 'Please build a table for Müller: glasur', taskId: desk })
  expect(found.map(({ label }) => label)).toEqual(['Glasur für Müller', 'Müller', 'Supplies'])
  expect(found[1]).toMatchObject({ id: `file:${file.id}`, why: 'matches "müller" in your request', detail: 'note · 13 characters' })
  expect(proposeContext({ prompt: 'please build a new table with data', taskId: desk })).toEqual([])
  workspace.end()
})
