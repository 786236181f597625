import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { StepCard, type StepCardProps } from './StepCard.tsx'

afterEach(cleanup)

const nothing = () => {}
const props: StepCardProps = {
  action: { id: 'a', type: 'add-table-row' },
  isNew: true,
  at: 0,
  count: 1,
  isOnlyFailure: false,
  isAtWork: false,
  tables: [],
  onType: nothing,
  onChoose: nothing,
  onLeave: nothing,
  onMove: nothing,
  onRemove: nothing,
}

test.each([
  ['http-request', 'URL'],
  ['send-email', 'To'],
  ['add-table-row', 'Table'],
])('what is typed after adding the step “%s” goes into “%s”', (type, field) => {
  render(<StepCard {...props} action={{ id: 'a', type }} />)
  expect(document.activeElement?.getAttribute('aria-label')).toBe(field)
})

test('tables of one name are told apart by their desks', () => {
  const desks = ['Wedding', 'Office party'].map((title) => ({ id: title, title }) as Node)
  useNodeStore.setState({ nodes: desks })
  const tables = [...desks, { id: '' }].map(({ id }) => ({ id: `table ${id}`, title: 'Guests', taskId: id || null }) as Table)
  render(<StepCard {...props} tables={tables} />)
  const offered = screen.getAllByRole('option').map(({ textContent }) => textContent)
  expect(offered).toEqual(['Choose a table…', 'Guests — Wedding', 'Guests — Office party', 'Guests'])
})
