import { expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useViewStore } from '../view/viewStore.ts'
import { useOpenItemStore } from './focusItem.ts'
import { openSearchHit } from './searchHits.ts'

test('a task of a desk opens as a task until something is on its own desk', async () => {
  answerCalls({ widgets: { countsByTask: ([id = '']) => ({ [id]: id === 'flour' ? 2 : 0 }) }, workItems: { markRead: () => {} } })
  const nodes = ['stall', 'flour', 'price'].map((id) => ({ id, kind: 'task', parentId: id === 'stall' ? null : 'stall' }))
  useNodeStore.setState({ nodes: nodes as Node[] })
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
})
