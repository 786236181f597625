import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { MentionChip } from './MentionChip.tsx'

test('a mention has the name that its desk has now, and the written one when that is gone', () => {
  const nodes = [{ id: 'kiln', title: 'New kiln' } as Node]
  useNodeStore.setState({ nodes })
  render(<MentionChip mention={{ kind: 'desk', id: 'kiln', title: 'Kiln', taskId: 'kiln' }} />)
  screen.getByText('New kiln')
  act(() => useNodeStore.setState({ nodes: [] }))
  expect(screen.getByRole('button').textContent).toContain('Kiln')
})
