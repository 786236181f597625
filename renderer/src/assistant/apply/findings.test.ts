import { expect, test } from 'vitest'
import { deliveryMessage, destinationOf } from './deliveryDestination.ts'
import { describePlacement, inferColumnType, planFindingsProposals, titleFromTask } from './findingsToWidgets.ts'

test.each([
  [['1,200', '-3.5'], 'number'],
  [['2024'], 'number'],
  [['020 7946', '0171'], 'text-short'],
  [['0171', '0172'], 'text-short'],
  [['2024-03-05', '2024-03-05T10:00'], 'date'],
  [['99/99/2024'], 'text-short'],
  [['https://a.b', 'HTTP://c.d'], 'text-short'],
  [['x'.repeat(61)], 'text-long'],
  [['x'.repeat(60)], 'text-short'],
  [[' '], 'text-short'],
])('a column of %j is %s', (values, type) => expect(inferColumnType(values)).toBe(type))

test.each([
  ['Please can you find pottery studios in Bath and then put them in a table.', 'Pottery studios in Bath'],
  ['research.', 'Research'],
  ['  ', 'Results'],
  [`find ${'a'.repeat(61)}`, `A${'a'.repeat(56)}…`],
])('the task %j is called %j', (task, title) => expect(titleFromTask(task, 'Results')).toBe(title))

test('findings become a table, its rows and a note, and the place they went to is told', () => {
  const findings = { records: [{ shop_name: 'Kiln' }, { shop_name: '' }, { shop_name: 'Clay' }], fields: ['shop_name'], answer: 'Two. ' }
  const proposals = planFindingsProposals(findings, 'find shops', 'd1')
  expect(proposals.map(({ id }) => id)).toEqual(['browse-table', 'browse-row-0', 'browse-row-2', 'browse-note'])
  expect(proposals[2]).toMatchObject({ tableId: '$browse-table', cells: { 'Shop name': 'Clay' } })
  expect(describePlacement(findings)).toBe('Put 3 results into a table of 1 column, with a summary beside it.')
  const destination = destinationOf(proposals, new Map(), { activeTaskId: null, deskTitle: () => 'Studio' })
  expect(deliveryMessage('Put 3 results into a table.', destination)).toBe('Put 3 results into a table — on Studio.')
  expect(deliveryMessage('All on studio.', destination)).toBe('All on studio.')
  expect(deliveryMessage(' ', destination)).toBe('Placed on Studio.')
})
