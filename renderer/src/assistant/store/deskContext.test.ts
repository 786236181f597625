import { expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { packDeskContext } from './deskContext.ts'

test('what only the core can read is left to it, and takes no place from the others', async () => {
  const kinds = ['contacts', 'inbox', 'attention', 'gallery', 'task-list', 'task-list', 'note']
  const contents = [
    '',
    '',
    '',
    '["a"]',
    '{"scope":"all"}',
    '{"scope":"own","items":[{"id":"1","title":"Buy clay","done":false}]}',
    'Kiln at nine',
  ]
  const widgets = kinds.map((kind, at) => ({ id: `${at}`, taskId: 'desk', kind, title: '', content: contents[at] }))
  useWidgetStore.setState({ widgets: widgets as Partial<Widget>[] as Widget[] })
  expect((await packDeskContext('desk')).map(({ widgetId }) => widgetId)).toEqual(['5', '6'])
})
