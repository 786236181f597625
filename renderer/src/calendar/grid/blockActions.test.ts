import { expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useOpenItemStore } from '../../lib/services/focusItem.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { canFocusOn, linkedNodes, openBlock, startFocusOnBlock } from './blockActions.ts'

test('time for a task of a desk leads to the task, or to the desk that it was given', async () => {
  let widgets = 0
  answerCalls({ workItems: { markRead: () => {} }, widgets: { countsByTask: () => ({ meters: widgets }) } })
  const desk = { id: 'desk', kind: 'task', title: 'House' } as Node
  const task = { id: 'meters', kind: 'task', parentId: 'desk', title: 'Read the meters' } as Node
  useNodeStore.setState({ nodes: [desk, task] })
  const linked = linkedNodes([desk, task], [{ ...task, workItemState: 'open' } as WorkItem])
  expect(canFocusOn(linked.get('meters'))).toBe(true)
  expect(canFocusOn(linkedNodes([], [{ id: 'idea', kind: 'work_item' } as WorkItem]).get('idea'))).toBe(false)
  const start = vi.spyOn(useFocusSessionStore.getState(), 'start').mockResolvedValue()
  await startFocusOnBlock({ durationMin: 30 } as TimeBlock, linked.get('meters'))
  expect(start.mock.lastCall).toEqual(['desk', 1800, 'planned'])
  const open = (taskId: string) => openBlock({ taskId, meeting: null } as TimeBlock, linked.get(taskId), () => {})
  await open('meters')
  expect(useOpenItemStore.getState().itemId).toBe('meters')
  await open('desk')
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'desk' })
  widgets = 2
  await open('meters')
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'meters' })
})
