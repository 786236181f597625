import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget, updateWidget } from '../../db/widgets.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { buildFromPrompt, suggestSetupWidgets } from './buildDesk.ts'
import { generateDocument } from './documents.ts'
import { buildMetricBinding } from './metricBinding.ts'
import { regenerateLivingPage, suggestPageContent } from './pages.ts'
import { generateDeskResume } from './resume.ts'
import { generateSlides } from './slides.ts'
import { proposeSmartStacks } from './smartStacks.ts'
import { suggestTableRows } from './tableRows.ts'
import { groupWidgetsByTopic } from './topics.ts'
import { runTransform } from './transformWire.ts'
import { suggestWidgetSetup } from './widgetSetup.ts'
import { rewriteSelection, transformText } from './writing.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  const insert = workspace.db.prepare("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES (?, 'task', ?, 0, 0)")
  for (const [id, title] of [
    ['desk', 'Studio opening'],
    ['kiln', 'Kiln purchase'],
    ['loose', 'Loose ends'],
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

test('what cannot stream is asked for the whole answer', async () => {
  script(new Error('Streaming is not supported by this server.'), `{"intent":"Open","suggestions":[${page}]}`)
  expect(await buildFromPrompt({ prompt: 'An opening' })).toMatchObject({ ok: true, intent: 'Open' })
  script(new Error('The line is down.'), `{"intent":"Open","suggestions":[${page}]}`)
  expect(await buildFromPrompt({ prompt: 'An opening' })).toMatchObject({ ok: false })
})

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

test('each loose widget stands in one group, and a group has two', async () => {
  const [a, b, c] = ['Kiln', 'Glazes', 'Flyer'].map((title) => createWidget({ taskId: 'loose', kind: 'note', title, content: '' }).id)
  script(
    JSON.stringify({
      groups: [
        { name: 'Firing', widgetIds: [a, b, 'gone'], reason: 'Both are about heat.' },
        { name: 'Leaflets', widgetIds: [b, c] },
      ],
    }),
  )
  expect(await proposeSmartStacks('loose')).toEqual({
    ok: true,
    groups: [{ name: 'Firing', widgetIds: [a, b], reason: 'Both are about heat.' }],
  })
  expect(asked()).toContain(`[${a}] (note) Kiln`)
  expect(await proposeSmartStacks('nowhere')).toEqual({ ok: false, error: 'Desk not found' })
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

test('an outline becomes slides in the theme it names', async () => {
  const outline = {
    theme: 'midnight',
    slides: [{ title: 'Open day', layout: 'poster' }, { title: 'Plan', bullets: ['Tea', 3], notes: 'Wait.', layout: 'title-content' }, 7],
  }
  script(`\`\`\`json\n${JSON.stringify(outline)}\n\`\`\``)
  const answer = await generateSlides({ mode: 'append', prompt: ' An open day ' })
  expect(answer).toMatchObject({
    ok: true,
    body: { theme: 'midnight', slides: [{ layout: 'title' }, { layout: 'title-content', notes: 'Wait.' }, { layout: 'title-content' }] },
  })
  expect(JSON.stringify(answer)).toMatch(/Open day.*Tea.*Slide 3/)
  expect(String(client?.bodies[0]?.system)).toContain('Produce 2 to 5 slides that')
  expect(String(client?.bodies[0]?.system)).toMatch(/Today is \w+day, \d{4}-\d\d-\d\d\.$/)
  for (const reply of ['{"slides":[]}', 'No.']) {
    script(reply)
    expect(await generateSlides({ prompt: 'x' })).toMatchObject({ ok: false, error: expect.stringContaining('came back empty') })
  }
})

test('a rewrite never takes the place of a text that it does not cover', async () => {
  script({ content: [{ type: 'text', text: 'Tea at' }], stop_reason: 'max_tokens' })
  expect(await transformText({ text: 'Tea at noon', instruction: 'Shorter' })).toMatchObject({ ok: false })
  script('<p>Tea</p>')
  expect(await rewriteSelection({ text: 'x'.repeat(12_001), instruction: 'Shorter' })).toMatchObject({ ok: false })
  expect(client?.bodies).toHaveLength(0)
  expect(await rewriteSelection({ text: 'Tea at noon', instruction: 'Shorter' })).toEqual({ ok: true, html: '<p>Tea</p>' })
})

test.each([
  ['```html\n<p>Tea</p>\n```', '<p>Tea</p>'],
  ['```markdown\n# Tea\n\n```js\n1\n```\n```', '# Tea\n\n```js\n1\n```'],
  ['```html\n<a>\n```\nor\n```html\n<b>\n```', '```html\n<a>\n```\nor\n```html\n<b>\n```'],
  ['```js\n1\n```', '```js\n1\n```'],
])('a fence around a whole text is no part of it, a block of code is: %j', async (reply, result) => {
  script(reply)
  expect(await transformText({ text: 'Tea at noon', instruction: 'Shorter' })).toEqual({ ok: true, result })
  script(reply)
  expect(await transformText({ text: '```html\n<p>Tea at noon</p>\n```', instruction: 'Shorter' })).toEqual({ ok: true, result: reply })
})

test('a table gets rows by its columns, and a bare one is offered others', async () => {
  const column = (label: string, type: string) => ({ id: label, label, type, config: {} })
  const { id } = createTable({
    taskId: 'desk',
    title: 'Glazes',
    schema: { columns: [column('Name', 'text-short'), column('Done', 'checkbox')] } as never,
  })
  script('Sure: {"columnsToAdd":[{"label":"Cone","type":"number"}],"rows":[{"Name":"Celadon","Cone":9}]}', '{"rows":7}', 'no')
  expect(await suggestTableRows(id, ' glazes ', 50)).toEqual({
    ok: true,
    columnsToAdd: [{ label: 'Cone', type: 'number' }],
    rows: [{ Name: 'Celadon', Cone: 9 }],
  })
  expect(asked()).toContain('Current columns:\n  - "Name" — text-short')
  expect(JSON.stringify(client?.bodies.at(-1)?.system)).toMatch(/exactly 20 row.*default scaffold/s)
  expect(await suggestTableRows(id, 'x')).toEqual({ ok: false, error: 'Model JSON missing "rows" array' })
  expect(await suggestTableRows(id, 'x')).toEqual({ ok: false, error: 'Model did not return JSON' })
  expect(await suggestTableRows('gone', 'x')).toEqual({ ok: false, error: 'Table not found.' })
})

test('a living page is written from the other things of its desk, and not at all without any', async () => {
  const living = createWidget({ taskId: 'kiln', kind: 'page' })
  updateWidget(living.id, { livingQuery: 'What is left to do?' })
  updateWidget(createWidget({ taskId: 'kiln', kind: 'living-doc' }).id, { livingQuery: 'Costs?' })
  script('## Left\n\n- [ ] Pay **Dana**')
  expect(await regenerateLivingPage(living.id)).toMatchObject({ ok: true, skip: true })
  expect(client?.bodies).toHaveLength(0)
  createWidget({ taskId: 'kiln', kind: 'note', title: 'Dana', content: 'Wants the rest by May' })
  const written = await regenerateLivingPage(living.id)
  expect(asked()).toMatch(/Living page query: What is left to do\?.*Wants the rest by May/s)
  expect(written).toMatchObject({ ok: true, generatedAt: expect.any(Number) })
  expect('content' in written && JSON.parse(written.content).content.map(({ type }: { type: string }) => type)).toEqual([
    'heading',
    'taskList',
  ])
  expect(await suggestPageContent('  ')).toEqual({ ok: false, error: 'Prompt is empty.' })
})

test('a document of each kind comes from a topic, in the form that its store reads', async () => {
  script('# Autumn fair\n\n## Stall\n\nBring **bowls**.')
  expect(await generateDocument({ docType: 'doc', prompt: 'the fair' })).toMatchObject({
    title: 'Autumn fair',
    body: { content: [{ type: 'heading' }, { type: 'paragraph' }] },
  })
  script('{"title":"","columns":["Item","Cost"],"rows":[["Clay",0,"x"],["Sum"],null]}')
  expect(await generateDocument({ docType: 'sheet', prompt: 'costs' })).toEqual({
    ok: true,
    title: 'costs',
    body: {
      columns: ['Item', 'Cost'],
      rows: [
        ['Clay', '0'],
        ['Sum', ''],
        ['', ''],
      ],
    },
  })
  script(
    '{"title":"Firing","nodes":[{"id":"a","label":"Dry?","shape":"decision"},{"id":"b","label":"Fire"}],"edges":[{"source":"a","target":"b"}]}',
  )
  const map = await generateDocument({ docType: 'map', prompt: 'firing' })
  expect(map).toMatchObject({ body: { nodes: [{ color: '#d97706' }, {}], edges: [{ source: 'a' }] } })
  const [first, second] = ('body' in map && (map.body as { nodes: { y: number }[] }).nodes) || []
  expect(second?.y).toBeGreaterThan(first?.y ?? 0)
  script('{"nodes":[]}')
  expect(await generateDocument({ docType: 'map', prompt: 'x' })).toEqual({ ok: false, error: expect.stringContaining('came back empty') })
  expect(await generateDocument({ docType: 'draw', prompt: 'x' })).toMatchObject({ ok: false })
})

test('a document that one answer cannot hold is written on, from its last whole line', async () => {
  const cut = (text: string) => ({ content: [{ type: 'text' as const, text }], stop_reason: 'max_tokens' as const })
  script(cut('# Fair\n\nWe open at nine.\n\nAnd then the day when they'), 'We close at five.')
  const textOf = (answer: object) => JSON.stringify(answer).match(/(?<="text":")[^"]+/g)
  expect(textOf(await generateDocument({ docType: 'doc', prompt: 'the fair' }))).toEqual(['We open at nine.', 'We close at five.'])
  script(cut('# Fair\n\nOn and on.\nAnd'))
  expect(textOf(await generateDocument({ docType: 'doc', prompt: 'the fair' }))?.at(-1)).toContain('it ends here')
})

test('a figure is bound only to a table and columns that exist', async () => {
  const { id } = createTable({
    taskId: 'desk',
    title: 'Invoices',
    schema: { columns: [{ id: 'sum', label: 'Sum', type: 'number', config: {} }] },
  } as never)
  const reply = (tableId: string, columnId: string) =>
    JSON.stringify({
      ok: true,
      title: 'Open',
      binding: { source: { kind: 'table', tableId }, agg: 'sum', columnId: 'sum', filters: [{ columnId }] },
    })
  script(reply(id, 'sum'), reply(id, 'paid'), reply('gone', 'sum'), '{"ok":false}')
  expect(await buildMetricBinding('open invoices')).toMatchObject({ ok: true, title: 'Open', binding: { agg: 'sum' } })
  expect(asked()).toContain(`Table "Invoices" (id: ${id}, 0 rows)\n  - Sum (id: sum, type: number)`)
  const errors = [await buildMetricBinding('a'), await buildMetricBinding('b'), await buildMetricBinding('c')]
  expect(errors.map((answer) => 'error' in answer && answer.error)).toEqual([
    'The model referred to columns that are not in “Invoices”: paid',
    'The model chose a table that does not exist.',
    'No table can answer that.',
  ])
})
