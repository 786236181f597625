import { expect, test } from 'vitest'
import type { Widget, WidgetPatch } from '../../../../../shared/records/widget.ts'
import { answerCalls } from '../../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { applySetupResult, type StructuredSetup } from './applySetup.ts'
import { aiOfWidget } from './widgetAi.ts'

const text = { applyAs: 'widget-text', text: 'Sum up the letters' } as const
const page = { applyAs: 'page-doc', pageContent: { type: 'doc', content: [{ type: 'heading' }] } } as const
const url = { applyAs: 'webview-url', url: 'https://hooks.example/in' } as const

test.each<[string, string, StructuredSetup, WidgetPatch]>([
  ['agent', '{"instruction":"Old","history":[{"at":1}]}', text, { content: '{"instruction":"Sum up the letters","history":[{"at":1}]}' }],
  ['image-gen', '{"prompt":"Old","fileId":"f"}', text, { content: '{"prompt":"Sum up the letters","fileId":"f"}' }],
  ['webhook', '', url, { content: '{"url":"https://hooks.example/in"}' }],
  ['portal', '{"targetTaskId":"a"}', { applyAs: 'widget-ref', refId: 'b' }, { content: '{"targetTaskId":"b"}' }],
  ['living-doc', 'Its words', text, { content: 'Its words', livingQuery: 'Sum up the letters' }],
  ['webview', 'https://old.example', url, { content: 'https://hooks.example/in' }],
  ['page', '{"type":"doc","content":[{"type":"paragraph"}]}', page, { content: '{"type":"doc","content":[{"type":"heading"}]}' }],
  [
    'page',
    '{"type":"doc","content":[{"type":"image"},{"type":"paragraph"}]}',
    page,
    { content: '{"type":"doc","content":[{"type":"image"},{"type":"heading"}]}' },
  ],
])('a proposal for a widget of the kind %s changes what it is for, and nothing else', async (kind, content, setup, expected) => {
  const widget = { id: 'w', taskId: 'desk', kind, content, title: '', livingQuery: null } as Widget
  answerCalls({ widgets: { update: (_id: string, patch: WidgetPatch) => ({ ...widget, ...patch }) as Widget } })
  useWidgetStore.setState({ widgets: [widget], deskId: 'desk' })
  expect(aiOfWidget(widget)).not.toBeNull()
  expect(await applySetupResult('w', setup)).toBe(true)
  expect(useWidgetStore.getState().widgets).toMatchObject([expected])
})
