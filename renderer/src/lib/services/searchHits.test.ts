import { expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWorkItemStore } from '../stores/workItems.ts'
import { useViewStore } from '../view/viewStore.ts'
import { useOpenItemStore } from './focusItem.ts'
import { openSearchHit } from './searchHits.ts'

test('a task of a desk opens as a task until something is on its own desk', async () => {
  answerCalls({ widgets: { countsByTask: ([id = '']) => ({ [id]: id === 'flour' ? 2 : 0 }) }, workItems: { markRead: () => {} } })
  const nodes = ['stall', 'flour', 'price', 'theirs'].map((id) => ({ id, kind: 'task', parentId: id === 'stall' ? null : 'stall' }))
  useNodeStore.setState({ nodes: nodes as Node[] })
  // Focus has none that only concern somebody else.
  useWorkItemStore.setState({ items: [{ id: 'flour' }, { id: 'price' }] as WorkItem[] })
  const open = async (id: string) => {
    useOpenItemStore.setState({ itemId: null })
    useViewStore.getState().goHome()
    openSearchHit({ type: 'task', id, taskId: null, startMs: undefined })
    await vi.waitFor(() => expect(useOpenItemStore.getState().itemId ?? useViewStore.getState().view.kind).not.toBe('home'))
    return useOpenItemStore.getState().itemId ?? useViewStore.getState().view
  }
  expect(await open('stall')).toMatchObject({ kind: 'task', taskId: 'stall' })
  expect(await open('flour')).toMatchObject({ kind: 'task', taskId: 'flour' })
  expect(await open('price')).toBe('price')
  expect(await open('theirs')).toMatchObject({ kind: 'task', taskId: 'theirs' })
})
