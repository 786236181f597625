import { expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { keepView } from './keepView.ts'
import { readViewConfig } from './viewConfig.ts'

test('a cleared filter comes back, and the columns keep the widths they were given since', async () => {
  const filter = { conjunction: 'and' as const, rules: [{ id: 'r', columnId: 'c', operator: 'contains', value: 'nervous' }] }
  const widget = { id: 'w', taskId: 'desk', kind: 'table', content: 't', layout: JSON.stringify({ filter }) } as Widget
  answerCalls({ widgets: { update: (_id, patch) => ({ ...widget, ...patch }) } })
  useWidgetStore.setState({ deskId: 'desk', widgets: [widget] })
  const now = () => readViewConfig(useWidgetStore.getState().widgets[0]?.layout ?? null)
  keepView('w', now, {})
  keepView('w', now, { widths: { c: 300 } })
  expect(useUndoStore.getState().past).toHaveLength(1)
  await useUndoStore.getState().undo()
  expect(now()).toEqual({ filter, widths: { c: 300 } })
})
