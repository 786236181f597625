import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../shared/records/node.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { tellWidgetChange } from '../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { dateDesks } from './deskDates.start.ts'

beforeEach(() => void vi.useFakeTimers({ now: 1000 }))
afterEach(() => void vi.useRealTimers())

test('lists of desks know of the work on them once another screen opens', async () => {
  const core = answerCalls()
  dateDesks()
  const widgets = ['a', 'b'].map((taskId) => ({ id: `of-${taskId}`, taskId, kind: 'table', content: 't' }) as Widget)
  const work = (at: number) => tellWidgetChange(widgets[at] as Widget, { type: 'updated', isOpen: true })
  useNodeStore.setState({ nodes: ['a', 'b', 'c'].map((id) => ({ id, updatedAt: 5 }) as Node) })
  useWidgetStore.setState({ widgets })
  const dates = () => useNodeStore.getState().nodes.map(({ updatedAt }) => updatedAt)
  work(0)
  expect(dates()).toEqual([5, 5, 5])
  useViewStore.getState().goAllTasks()
  expect(dates()).toEqual([1000, 5, 5])
  core.tell('widgets:shownChanged', { recordId: 't', widgetIds: ['of-b'], at: 1000, isReceived: false })
  await vi.advanceTimersByTimeAsync(5000)
  expect(dates()).toEqual([1000, 1000, 5])
})
