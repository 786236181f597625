import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget } from '../../db/widgets.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { buildFromPrompt, suggestSetupWidgets } from './buildDesk.ts'
import { generateDeskResume } from './resume.ts'
import { groupWidgetsByTopic } from './topics.ts'
import { runTransform } from './transformWire.ts'
import { suggestWidgetSetup } from './widgetSetup.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  const insert = workspace.db.prepare("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES (?, 'task', ?, 0, 0)")
  for (const [id, title] of [
    ['desk', 'Studio opening'],
    ['kiln', 'Kiln purchase'],
  ])
    insert.run(id, title)
})
afterAll(() => workspace.end())
let client: ReturnType<typeof answerWith> | undefined
afterEach(() => client?.end())
const script = (...replies: Parameters<typeof answerWith>[0]) => {
  client?.end()
  client = answerWith(replies)
  return client
}
const asked = () => String(client?.bodies.at(-1)?.messages[0]?.content)
const widget = (kind: string, content = '', title = '') => createWidget({ taskId: 'desk', kind, content, title })

const page = '{"id":"s1","kind":"page","title":"Plan","reason":"","pageMarkdown":"# Plan\\n\\n- [ ] Call"}'

test('a desk is built from a sentence, as far as the answer can be read', async () => {
  widget('note', 'Doors at 11', 'Opening day')
  script(`Here: {"intent":"Open","suggestions":[${page},{"kind":"rocket"}]}`)
  const plan = await buildFromPrompt({ prompt: ' An opening ', taskId: 'desk' })
  expect(plan).toMatchObject({
    ok: true,
    intent: 'Open',
    suggestions: [{ id: 's1', pageContent: { content: [{ type: 'heading' }, { type: 'taskList' }] } }],
  })
  expect(asked()).toContain('- note "Opening day": Doors at 11')

  script({ content: [{ type: 'text', text: `{"intent":"x","suggestions":[${page},{"id":"s2","kind":"no` }], stop_reason: 'max_tokens' })
  expect(await suggestSetupWidgets('desk')).toMatchObject({
    suggestions: [{ id: 's1' }],
    notice: expect.stringContaining('stops after 1 work widget.'),
  })
  expect(asked()).toContain('Desk title: Studio opening')

  script('I cannot')
  expect(await buildFromPrompt({ prompt: 'x' })).toEqual({ ok: false, error: 'AI did not return JSON' })
  expect(await buildFromPrompt({ prompt: '  ' })).toMatchObject({ error: 'Empty prompt — describe what you want to build.' })
  expect(await generateDeskResume('nowhere')).toEqual({ ok: false, error: 'Desk not found' })
})

test('topics are kept for objects that were sent', async () => {
  script('```json\n{"assignments":[{"id":"a","topic":" Glazes "},{"id":"z","topic":"Other"},{"id":"b","topic":""}]}\n```')
  expect(await groupWidgetsByTopic([{ id: 'a', title: 'A', text: '' }, { id: 'b' }, 7])).toEqual({
    ok: true,
    topicByWidget: { a: 'Glazes' },
  })
  expect(client?.bodies).toHaveLength(1)
  expect(await groupWidgetsByTopic([])).toEqual({ ok: true, topicByWidget: {} })
})

test('a wire writes whole texts only, and leaves the target alone when there is nothing to say', async () => {
  const [source, target, empty] = [widget('note', 'Tea at noon'), widget('note'), widget('note')]
  script(' Tea ')
  expect(await runTransform(source.id, target.id, 'Shorten')).toEqual({ ok: true, result: 'Tea' })
  expect(await runTransform(empty.id, target.id, 'Shorten')).toEqual({ ok: true, skipped: true })
  script('skip')
  expect(await runTransform(source.id, target.id, 'Shorten')).toEqual({ ok: true, skipped: true })
  script({ content: [{ type: 'text', text: 'Te' }], stop_reason: 'max_tokens' })
  expect(await runTransform(source.id, target.id, 'Shorten')).toMatchObject({ ok: false, error: expect.stringContaining('cut off') })
})

test.each([
  [
    'sticky',
    '{"items":["Call"," ",7,"Pay"]}',
    {
      applyAs: 'sticky-checklist',
      items: [
        { id: 's0', text: 'Call' },
        { id: 's1', text: 'Pay' },
      ],
    },
  ],
  ['portal', '{"refId":" kiln ","summary":"That one"}', { refId: 'kiln', refTitle: 'Kiln purchase', summary: 'That one' }],
  ['portal', '{"refId":"gone"}', { error: 'Nothing in this workspace has id gone.' }],
  ['webview', '{"url":"example.org"}', { error: 'Claude did not return a valid web address.' }],
  ['calculator', `{"text":"${'n'.repeat(61)}"}`, { error: 'That name is too long for a work widget header.' }],
  ['chart', '{"chartConfig":{"type":"bar","tableId":"t"}}', { error: 'The chart names a table that is not there.' }],
  ['timer', '', { error: 'AI setup is not available for timer work widgets yet.' }],
])('a %s answered with %s', async (kind, reply, expected) => {
  script(reply)
  expect(await suggestWidgetSetup({ widgetId: widget(kind).id })).toMatchObject(expected)
})
