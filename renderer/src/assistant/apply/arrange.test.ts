import { expect, test } from 'vitest'
import type { Widget, WidgetLink } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { applyProposal } from './applyProposal.ts'

test('a proposed wire is on the desk at once, with its instruction also after undo and redo', async () => {
  let stored: WidgetLink[] = []
  let made = 0
  answerCalls({
    widgetLinks: {
      listByTask: () => stored,
      create: (sourceWidgetId, targetWidgetId, taskId, type = 'context') => {
        stored = [
          {
            // As in the core, it comes back under another id.
            id: `w${made++}`,
            sourceWidgetId,
            targetWidgetId,
            taskId,
            type,
            verb: '',
            enabled: true,
            createdAt: 0,
            lastRunAt: null,
            lastError: null,
          },
        ]
        return stored[0] as WidgetLink
      },
      update: (id, patch) => {
        stored = stored.map((link) => (link.id === id ? { ...link, ...patch } : link))
        return stored.find((link) => link.id === id) ?? null
      },
      delete: () => {
        stored = []
        return true
      },
    },
  })
  useWidgetStore.setState({
    deskId: 'desk',
    widgets: ['a', 'b'].map((id) => ({ id, taskId: 'desk', kind: 'note', content: '' }) as Widget),
  })
  await useWidgetLinkStore.getState().loadForTask('desk')
  const ends = { sourceWidgetId: '$new', targetWidgetId: 'b', sourceLabel: 'A', targetLabel: 'B' }
  const context = { activeTaskId: 'desk', resolvedIds: new Map([['new', 'a']]) }
  const { beginBatch, endBatch, undo, redo } = useUndoStore.getState()
  beginBatch()
  await applyProposal({ id: 'p', kind: 'link-widgets', ...ends, wireType: 'transform', verb: 'Shorten' }, context)
  endBatch('Link')
  const wires = () => useWidgetLinkStore.getState().links
  const wire = { sourceWidgetId: 'a', targetWidgetId: 'b', type: 'transform', verb: 'Shorten' }
  expect(wires()).toMatchObject([wire])
  await undo()
  expect([wires(), stored]).toEqual([[], []])
  await redo()
  expect([wires(), stored]).toMatchObject([[wire], [wire]])
})

test('what was arranged is in view, wherever the user was looking', async () => {
  const { updateMany } = useWidgetStore.getState()
  const widgets = ['a', 'b'].map((id) => ({ id, taskId: 'desk', kind: 'note', content: '', x: 4000, y: 0 }) as Widget)
  useWidgetStore.setState({ deskId: 'desk', widgets, zoom: 1, panX: -4000, panY: 0, updateMany: async () => {} })
  await applyProposal(
    { id: 'p', kind: 'arrange-widgets', widgetIds: null, label: 'Tidy up' },
    { activeTaskId: 'desk', resolvedIds: new Map() },
  )
  useWidgetStore.setState({ updateMany })
  expect(useWidgetStore.getState().panX).toBeGreaterThanOrEqual(0)
})
