import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { answerCalls } from '../../../lib/api/fakeApi.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { followLivingWidgets } from './followDesk.start.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  useWidgetStore.setState({ widgets: [], deskId: null, layoutHydratedFor: null })
})

test('a living page is written anew once its desk has been quiet, and only for changes of others', async () => {
  const widget = (id: string, more: Partial<Widget>) =>
    ({
      id,
      taskId: 'd',
      kind: 'page',
      title: '',
      content: '',
      livingQuery: 'all',
      livingPaused: false,
      livingGeneratedAt: 1,
      ...more,
    }) as Widget
  const core = answerCalls({
    widgets: {
      get: (id) => widgetById(id) ?? null,
      update: (id, patch) => ({ ...(widgetById(id) as Widget), ...patch }),
    },
    snapshots: { create: () => ({}) as never },
    livingPage: { regenerate: () => ({ ok: true, content: 'New', generatedAt: Date.now() }) },
  })
  followLivingWidgets()
  const widgets = [widget('note', { kind: 'note', livingQuery: null }), widget('page', {}), widget('still', { livingPaused: true })]
  useWidgetStore.setState({ deskId: 'd', widgets })
  useWidgetStore.setState({ layoutHydratedFor: 'd' })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(core.argsOf('livingPage:regenerate')).toEqual([])
  for (const content of ['a', 'ab']) {
    await useWidgetStore.getState().update('note', { content })
    await vi.advanceTimersByTimeAsync(20_000)
  }
  expect(core.argsOf('livingPage:regenerate')).toEqual([])
  await vi.advanceTimersByTimeAsync(120_000)
  expect([core.argsOf('livingPage:regenerate'), widgetById('page')?.content]).toEqual([[['page']], 'New'])
})
