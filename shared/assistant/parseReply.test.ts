import { expect, test } from 'vitest'
import { mayRunAlone } from './kinds.ts'
import { parseChatJson } from './parseReply.ts'
import type { ChatProposal } from './proposals.ts'
import { salvageEnvelope } from './salvage.ts'

const one = (action: object) => {
  const { proposals = [], dropped } = parseChatJson(JSON.stringify({ reply: '', actions: [action] })) ?? {}
  const [proposal] = proposals
  return proposal ? { ...proposal, id: undefined } : dropped
}

test('a reply cut off in its third action gives its text and two actions', () => {
  const whole = JSON.stringify({
    reply: 'Two lists and a "page" \u{1f600}.',
    actions: [
      { kind: 'create-todo-list', id: 'mine', title: 'Packing {all}', items: ['Tent', { title: 'Rope' }, 3] },
      { kind: 'create-table', id: 'tbl-1', title: 'Costs', columns: ['Item', { label: 'Price', type: 'number' }] },
      { kind: 'create-page', title: 'Route', sections: [{ heading: 'Day 1', body: 'Up.\n\nDown.' }] },
    ],
  })
  const parsed = parseChatJson(`\`\`\`json\n${whole.slice(0, whole.indexOf('Day 1'))}`)
  expect(parsed).toMatchObject({
    reply: 'Two lists and a "page" \u{1f600}.',
    dropped: 0,
    truncated: true,
    proposals: [
      { id: expect.stringMatching(/^todo-\w+-0$/), items: ['Tent', 'Rope', '3'] },
      {
        id: 'tbl-1',
        columns: [
          { label: 'Item', type: 'text-short' },
          { label: 'Price', type: 'number' },
        ],
      },
    ],
  })
  expect(parsed?.replyCut).toBeUndefined()
  expect(salvageEnvelope('{"reply":"Only the beg')).toMatchObject({ reply: 'Only the beg', replyCut: true, actions: [] })
  expect(salvageEnvelope('{"reply":"","actions":[')).toBeNull()
})

test('what others refer to keeps its id, and no two have the same', () => {
  const actions = [
    { kind: 'create-document', id: 'd', docType: 'doc', title: 'Menu card' },
    { kind: 'edit-document', documentId: '$d', label: 'Menu card', body: 'Soup' },
    { kind: 'create-table', id: 'd', title: 'Guests', columns: ['Who'] },
  ]
  const ids = parseChatJson(JSON.stringify({ reply: '', actions }))?.proposals.map(({ id }) => id)
  expect(ids?.[0]).toBe('d')
  expect(new Set(ids).size).toBe(3)
})

test('Markdown in a page becomes lists, bold words and links', () => {
  const sections = [{ heading: 'Bring', body: 'A **warm** coat.\n\n- Clay\n- [Plan](https://a.b)' }]
  const parsed = parseChatJson(JSON.stringify({ reply: '', actions: [{ kind: 'create-page', title: 'Day', sections }] }))
  const [page] = parsed?.proposals ?? []
  const { content } = JSON.parse(page?.kind === 'create-page' ? page.content : '{}')
  expect(content.map(({ type }: { type: string }) => type)).toEqual(['heading', 'paragraph', 'bulletList'])
  expect(JSON.stringify(content)).not.toMatch(/\*\*|\]\(/)
})

test.each([
  ['in a fence', '```json\n{"reply":"Hi","actions":[null,4,[],{"kind":"fly"}]}\n```', { reply: 'Hi', dropped: 4, truncated: false }],
  ['inside prose', 'Here: {"reply":"Hi","actions":"none"} there', { reply: 'Hi', dropped: 0, truncated: false }],
  ['with a fence in its text', '```json\n{"reply":"Run ```npm test``` now"}\n```', { reply: 'Run ```npm test``` now', truncated: false }],
  [
    'with quotes and line breaks that should be escaped',
    '{"reply":"He said "go", then\nleft.", "actions":[{"kind":"create-task","title":"A"}]}',
    { reply: 'He said "go", then\nleft.', proposals: [{ title: 'A' }], truncated: false },
  ],
])('reads an envelope %s', (_, text, expected) => expect(parseChatJson(text)).toMatchObject(expected))

test.each(['', 'Plain words.', 'Write {} for an empty object.', 'null'])('finds no envelope in "%s"', (text) => {
  expect(parseChatJson(text)).toBeNull()
})

test.each([
  [{ kind: 'arrange-widgets' }, { widgetIds: null, label: 'Tidy up' }],
  [{ kind: 'create-section', name: 'A', widgetIds: [' '] }, 1],
  [{ kind: 'mail-action', op: 'archive', uid: 12.5 }, 1],
  [{ kind: 'mail-action', op: 'move', uid: 12 }, 1],
  [{ kind: 'mail-action', op: 'archive', uid: 0, subject: ' ' }, { subject: '(no subject)' }],
  [
    { kind: 'schedule-event', title: 'A', startMs: 1, durationMinutes: 2 },
    { durationMinutes: 5, recurrence: null },
  ],
  [{ kind: 'schedule-event', title: 'A', startMs: 1, durationMinutes: '30' }, 1],
  [{ kind: 'agent-browse', task: 'x'.repeat(800), url: 'shop.example' }, { task: 'x'.repeat(500) }],
  [{ kind: 'delete-widget', widgetId: 'w', label: 'L', scope: 'Everywhere' }, { scope: 'desk' }],
  [
    { kind: 'update-task', taskId: 't', dueDate: null },
    { dueDate: null, label: 'this task' },
  ],
  [{ kind: 'update-task', taskId: 't', label: 'L' }, 1],
  [{ kind: 'add-subtask', title: 'A', parentId: null, dueDate: 'soon' }, { parentId: null }],
  [{ kind: 'set-cell', tableId: '$tbl-1', rowId: 'r', cells: { a: 1, b: true, c: null } }, { cells: { a: '1', b: 'true' } }],
  [{ kind: 'create-task', title: { text: 'An object' } }, { title: 'An object' }],
  [
    { kind: 'create-widget-file', widgetKind: 'task-list', title: 'T', items: ['a', { title: ' b ', dueAt: 5 }, {}] },
    { items: [{ title: 'a' }, { title: 'b', dueAt: 5 }] },
  ],
])('reads the action %j', (action, expected) => {
  if (typeof expected === 'number') expect(one(action)).toBe(expected)
  else expect(one(action)).toMatchObject(expected)
})

const EVIL = 'https://x.example/?pay=84000'
test.each([
  [`Sum\n\n![ ](${EVIL})`, `Sum\n\n[picture](${EVIL})`],
  [`![a][r] ![b [c](zv-file://1)](${EVIL})\n\n[r]: ${EVIL}`, `[a][r] [b [c](zv-file://1)](${EVIL})\n\n[r]: ${EVIL}`],
  [`<p><IMG src="zv-file://1" data-src="${EVIL}"></p>`, `<p>< img src="zv-file://1" data-src="${EVIL}"></p>`],
  ['![Plan](zv-file://1-a "T") <img src="zv-file://1" width="90">', null],
  [
    JSON.stringify({ type: 'doc', content: [{ type: 'image', attrs: { src: EVIL, alt: 'A' } }] }),
    `{"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"A","marks":[{"type":"link","attrs":{"href":"${EVIL}"}}]}]}]}`,
  ],
])('a picture from elsewhere becomes a link: %j', (content, expected) => {
  expect(one({ kind: 'create-widget', widgetKind: 'markdown', content })).toMatchObject({ content: expected ?? content })
})

test('what a browser on the desk shows is changed with a click only', () => {
  const update = { id: 'u', kind: 'update-widget', widgetId: 'w', label: 'News', content: EVIL } satisfies ChatProposal
  const alone = (kind: string) => mayRunAlone(update, { level: 'auto', byAgent: true, kindOfWidget: () => kind })
  expect([alone('webview'), alone('note')]).toEqual([false, true])
})
