import { expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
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

test('a conversation on the desk is told with the words of its letters, each once', async () => {
  const letter = { fromAddress: '', toText: '', subject: 'Menu', date: 0, seen: true, hasAttachments: false, attachments: [] }
  const messages = [
    { ...letter, uid: 1, fromName: 'Tom', bodyText: 'No coriander.' },
    { ...letter, uid: 2, fromName: 'Nora', bodyText: 'Noted.\n\nOn Monday, 4 January, Tom wrote:\n> No coriander.' },
  ]
  const core = answerCalls({ mail: { storedThread: () => ({ ok: true, messages }) } })
  const content = '{"mode":"thread","uids":[1,2]}'
  useWidgetStore.setState({
    widgets: [{ id: 'm', taskId: 'desk', kind: 'mail-thread', title: 'Menu', content }] as Partial<Widget>[] as Widget[],
  })
  const [told] = await packDeskContext('desk')
  expect(told?.text).toMatch(/^Tom, 1970.*\nNo coriander\.\n\nNora, 1970.*\nNoted\.$/)
  expect(core.argsOf('mail:storedThread')[0]?.[0]).toMatchObject({ mode: 'thread', uids: [1, 2] })
})
