import { expect, test } from 'vitest'
import type { WidgetDraft } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { addWidgetBatch } from './addWidgetBatch.ts'

test('three come side by side, in their order, and go with one undo', async () => {
  const made: WidgetDraft[] = []
  answerCalls({ trail: { record: () => true } })
  useNodeStore.setState({ activeTaskId: 'd' })
  useViewStore.getState().goTask('d')
  useWidgetStore.setState({
    widgets: [],
    focusedWidgetId: 'one in full view',
    create: async (draft: WidgetDraft) => {
      made.push(draft)
      useUndoStore.getState().record({ label: draft.kind, undo: async () => {}, redo: async () => {} })
      return draft as never
    },
  })
  await addWidgetBatch([{ kind: 'sticky' }, { kind: 'note', title: 'Boxes' }, { kind: 'sticky' }])
  expect(made.map(({ kind, title, color }) => [kind, title, color])).toEqual([
    ['sticky', '', '#fef08a'],
    ['note', 'Boxes', null],
    ['sticky', '', '#fef08a'],
  ])
  const rects = made.map(({ x = 0, y = 0, width = 0, height = 0 }) => ({ x, y, right: x + width, bottom: y + height }))
  for (const a of rects)
    for (const b of rects) if (a !== b) expect(a.right <= b.x || b.right <= a.x || a.bottom <= b.y || b.bottom <= a.y).toBe(true)
  expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Add 3 work widgets'])
  expect(useWidgetStore.getState().focusedWidgetId).toBeNull()
})
