import { expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useOpenItemStore } from '../../lib/services/focusItem.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { canFocusOn, completeItemOfBlock, linkedNodes, openBlock, startFocusOnBlock } from './blockActions.ts'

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

test('what was finished by its block and is opened again has that time before it, and no other', async () => {
  let item = { id: 'i', kind: 'work_item', title: 'Glaze', workItemState: 'open', status: 'open', updatedAt: 1 } as WorkItem
  const blocks = ['monday', 'tuesday'].map((id) => ({ id, taskId: 'i', status: 'planned', updatedAt: 1 }) as TimeBlock)
  const [monday, tuesday] = blocks as [TimeBlock, TimeBlock]
  Object.assign(monday, { status: 'done', updatedAt: 5 })
  let now = 10
  answerCalls({
    workItems: {
      list: () => [item],
      get: () => item,
      setState(_, state) {
        const isDone = state === 'completed'
        item = { ...item, workItemState: state, status: isDone ? 'done' : 'open', completedAt: isDone ? now++ : null }
        return true
      },
    },
    timeBlocks: {
      list: () => blocks,
      update: (id, patch) => Object.assign(blocks.find((block) => block.id === id) as TimeBlock, patch, { updatedAt: now++ }),
    },
  })
  useNodeStore.setState({ nodes: [] })
  useWorkItemStore.setState({ items: [item], loaded: true })
  await completeItemOfBlock(tuesday, item)
  expect(blocks.map(({ status }) => status)).toEqual(['done', 'done'])
  await useWorkItemStore.getState().setState('i', 'open')
  await vi.waitFor(() => expect(blocks.map(({ status }) => status)).toEqual(['done', 'planned']))
})
