import { expect, test } from 'vitest'
import { docBodyToText } from './documentText.ts'
import { mindmapOutline, tableToMarkdownText, taskChecklist } from './lists.ts'
import { contentToPlainText } from './plainText.ts'
import type { TextMail, WidgetTextResolvers } from './resolvers.ts'
import { widgetFileBodyToText, widgetToText } from './widgetText.ts'

const mail = (uid: number, more: Partial<TextMail> = {}): TextMail => ({
  uid,
  fromName: 'Ann',
  fromAddress: 'ann@example.org',
  subject: `Pots ${uid}`,
  date: new Date(2024, 2, 5, 23).getTime(),
  seen: true,
  flagged: false,
  hasAttachments: false,
  ...more,
})
const sales = {
  title: 'Sales',
  columns: [
    { id: 'a', label: 'City' },
    { id: 'b', label: 'Pots' },
  ],
  rows: [
    { a: 'Bath', b: 5 },
    { a: 'Bath', b: 2 },
  ],
}
const all: WidgetTextResolvers = {
  table: () => sales,
  docText: () => 'Words',
  liveText: () => ' ',
  mailItems: () => [mail(1, { seen: false, flagged: true }), mail(2)],
  contacts: () => [{ name: 'Ann', role: 'Potter', email: 'a@b.c', tags: ['vip'] }],
  workItems: () => [{ title: 'Glaze', state: 'waiting', dueAt: '2024-03-05' }],
  tasks: () => [],
  fileRefs: () => [{ name: 'a.png', mimeType: 'image/png' }],
}

test.each<[string, unknown, string, string?]>([
  ['note', 'a \t b\n\n\n\n\nc', 'a b\n\nc'],
  ['page', { type: 'doc', content: [{ type: 'heading', content: [{ type: 'text', text: 'Kiln' }] }] }, 'Kiln'],
  ['page', { a: 1 }, '{"a":1}'],
  ['page', '<p class="x">a < b and c > d</p>', 'a < b and c > d'],
  ['image-gen', { prompt: ' boat ' }, 'Generated image: boat'],
  ['card', { title: 'T', body: 'B' }, 'T\nB'],
  ['custom', { spec: 'A clock', state: { zone: 'UTC', deep: {} } }, 'Custom work widget: A clock\nzone: UTC'],
  [
    'custom-block',
    {
      title: 'Order',
      fields: [
        { type: 'heading', label: 'x' },
        { label: 'Size', value: 'L' },
      ],
    },
    'Order\nSize: L',
  ],
  ['table', 't1', 'Table "Sales", 2 rows:\n| City | Pots |\n| --- | --- |\n| Bath | 5 |\n| Bath | 2 |', '(table)'],
  ['table', '', '(empty table)'],
  ['field', { def: { label: 'Budget' }, value: 5 }, 'Budget: 5'],
  ['field', { def: { label: 'Due', type: 'date' }, value: Date.UTC(2026, 2, 1) }, 'Due: 2026-03-01'],
  [
    'field',
    { def: { label: 'Glaze', type: 'multi-select', config: { options: [{ id: 'o1', label: 'Celadon' }] } }, value: ['o1', 'gone'] },
    'Glaze: Celadon, gone',
  ],
  ['agent', { instruction: 'Watch', lastOutput: 'Fine' }, 'Agent instruction: Watch\nLatest output: Fine'],
  ['webview', 'https://a.b', 'Named (https://a.b)'],
  ['sheet', 'd1', 'Words', '(empty document)'],
  [
    'chart',
    { type: 'bar', tableId: 't1', xColumnId: 'a', series: [{ columnId: 'b', agg: 'sum', label: 'Sold' }] },
    'bar chart: Sold (sum) over 2 rows of Sales\nBath: Sold 7',
    'bar chart: Sold (sum)',
  ],
  ['diagram', { nodes: [{ data: { label: 'A' } }, {}], edges: [1] }, 'Diagram: 1 shapes, 1 connections\nA'],
  ['mindmap', { root: { label: 'Root', children: [{ children: [{ label: 'Leaf' }] }] } }, 'Mind map:\n- Root\n  - Leaf'],
  ['scratchpad', { strokes: [1, 2] }, '(freehand drawing, 2 strokes)'],
  ['portal', { targetTaskId: 'd' }, '(portal to desk d)'],
  ['timer', { targetSec: 60 }, 'Timer 60s (idle)'],
  ['voice-recorder', { transcript: 'Hello', durationSec: 4.6, language: 'en' }, 'Voice note (5s, en):\nHello'],
  ['stat-card', { series: [{ label: 'Pots', value: 5, unit: 'kg' }] }, 'Stat card "Named" (entered by hand):\nPots: 5 kg'],
  [
    'stat-card',
    { binding: { source: { kind: 'table', tableId: 't1' }, agg: 'sum', columnId: 'b' }, series: [] },
    'Stat card "Named" (measured from a table): 7',
    'Stat card: Named',
  ],
  [
    'metrics',
    { cells: [{ label: 'Sold', binding: { source: { kind: 'table', tableId: 't1' }, agg: 'max', columnId: 'b' } }] },
    'Metrics "Named":\nSold: 5 (measured)',
    'Metrics "Named":\nSold: (measured)',
  ],
  ['image', 'a-stored-file', 'File: a.png', 'File: Named'],
  ['file', 'https://a.b/c.pdf', 'File/link: https://a.b/c.pdf'],
  ['metrics', { cells: [{ value: 3, binding: {} }], source: 'books' }, 'Metrics "Named":\nMetric: 3 (measured)\nSource: books'],
  ['location-map', { query: 'bath', label: 'Bath, UK', lat: 1, lon: 2 }, 'Location: Bath, UK [1, 2] (searched for "bath")'],
  ['gallery', ['f1'], 'Image gallery: 1 image: a.png', 'Image gallery: 1 image'],
  ['drive', 'folder', 'Files folder bound to this desk: Named:\n- a.png (image/png)', 'Files folder bound to this desk: Named'],
  [
    'task-list',
    { scope: 'own', items: [{ title: 'Fire', done: true }, { title: 'Glaze' }] },
    'Task list:\n1 open, 1 done\n- [ ] Glaze\n- [x] Fire',
  ],
  [
    'task-list',
    { scope: 'all', ranked: true },
    'Task list of the whole workspace tasks (scope all, most pressing first): nothing outstanding.',
    'Task list of the whole workspace tasks (scope all, most pressing first)',
  ],
  [
    'inbox',
    { rules: {} },
    'Inbox filtered to this desk by a saved rule. 2 messages, 1 unread. Subjects and senders only — bodies are not read.\n- [uid 1] Ann: Pots 1 — 2024-03-05 (UNREAD, flagged)\n- [uid 2] Ann: Pots 2 — 2024-03-05',
    'Inbox filtered to this desk by a saved rule. (Messages not loaded, so their contents are unknown.)',
  ],
  ['mail-thread', { uids: [9], subject: 'Clay' }, 'Email: Clay — not in the local mail copy.', 'Email: Clay'],
  ['contacts', {}, 'People on this desk:\n- Ann — Potter, a@b.c [vip]', 'People on this desk'],
  [
    'attention',
    {},
    "This desk's attention view: what is overdue, due and waiting:\n- Glaze (waiting) — due 2024-03-05",
    "This desk's attention view: what is overdue, due and waiting",
  ],
  ['inbound-hook', { url: 'https://a.example/hook/secret' }, 'Inbound hook receiving at https://a.example/hook/…'],
  ['inbound-hook', { url: 'https://a.example/hook/secret', lastPayload: 'Order 17 is paid' }, 'Order 17 is paid'],
  ['streamdeck', { taskDeck: { pages: { p: { buttons: { a: { label: 'Go' } } } } } }, 'Stream Deck: Go'],
  ['constructor', '', '(constructor: Named)'],
])('a %s of %j', (kind, content, text, alone = text) => {
  const widget = { id: 'w', taskId: 'd', kind, title: 'Named', content: typeof content === 'string' ? content : JSON.stringify(content) }
  expect(widgetToText(widget, all).text).toBe(text)
  expect(widgetToText(widget).text).toBe(alone)
  expect(() => widgetToText({ ...widget, content: '{"series":5,"nodes":"x","items":{},"root":[]}' }, all)).not.toThrow()
})

test('long lists end with what is missing', () => {
  const rows = Array.from({ length: 41 }, () => ({ a: 'x|y\nz' }))
  const table = tableToMarkdownText({ ...sales, rows }).split('\n')
  expect([table.length, table[3], table.at(-1)]).toEqual([44, '| x\\|y z |  |', '(+1 more rows)'])
  const tasks = Array.from({ length: 81 }, (_, k) => ({ title: `${k}`, done: k < 1, dueAt: null, status: 'parked' }))
  const list = taskChecklist(tasks).split('\n')
  expect([list.length, list[0], list[1], list.at(-1)]).toEqual([82, '80 open, 1 done', '- [ ] 1 (parked)', '(+1 more)'])
  expect(mindmapOutline({ label: 'r', children: Array.from({ length: 300 }, () => ({ label: 'n' })) }).split('\n')).toHaveLength(200)
})

test.each([
  [
    'sheet',
    {
      sheets: [
        {
          name: 'S',
          columns: ['A', 'B'],
          rows: [
            ['1', ''],
            ['', ''],
          ],
        },
      ],
    },
    'S\nA | B\n1',
  ],
  ['sheet', { columns: ['A'], rows: [['1']] }, 'A\n1'],
  [
    'slides',
    {
      slides: [{ elements: [] }, { elements: [{ type: 'text', paragraphs: [{ runs: [{ text: 'Hi ' }, { text: 'all' }] }] }], notes: 'n' }],
    },
    'Slide 2: Hi all\nn',
  ],
  [
    'slides',
    {
      slides: [
        {
          elements: [
            {
              type: 'table',
              cells: [
                ['Day', 'Place'],
                ['Mon', ''],
              ],
            },
            { type: 'chart', chart: { title: 'Costs', data: { categories: ['May'], series: [{ name: 'Euros', values: [90] }] } } },
          ],
        },
      ],
    },
    'Slide 1: Day | Place\nMon\nCosts\nMay\nEuros | 90',
  ],
  ['map', { nodes: [{ data: { label: 'A' } }, { label: 'B' }], edges: [] }, 'Diagram with 2 nodes, 0 connections\nA, B'],
  [
    'map',
    {
      nodes: [{ label: 'Orders', cells: [['id', 'number']] }],
      edges: [{ label: 'belongs to' }],
      pages: [{ name: 'Back office', nodes: [{ label: 'Desk' }], edges: [] }],
    },
    'Diagram with 2 nodes, 1 connections\nPage 1: Orders, id | number, belongs to\nBack office: Desk',
  ],
  [
    'draw',
    { layers: [{ name: 'Sketch', objects: [{ type: 'group', children: [{ type: 'text', text: 'Hi' }] }] }] },
    'Drawing: 1 layer, 1 object\nLayers: Sketch\nHi',
  ],
  ['design', { elements: [{ paragraphs: [{ runs: [{ text: 'A' }] }, {}] }, { text: 'B' }] }, 'A\nB'],
  ['design', { elements: [{ type: 'table', cells: [['Soup', '4 €']] }] }, 'Soup | 4 €'],
  ['widget', { kind: 'note', content: ' words ' }, 'words'],
  ['doc', 'broken', ''],
])('a %s document of %j', (type, body, text) => expect(docBodyToText(type, body)).toBe(text))

test('limits count after the clean-up', () => {
  expect(docBodyToText('doc', { type: 'doc', content: [{ text: `${'a    '.repeat(9000)}` }] })).toHaveLength(12_000)
  expect(widgetFileBodyToText(JSON.stringify({ kind: 'note', content: 'b'.repeat(60_000) }))).toHaveLength(48_000)
  expect(widgetFileBodyToText('no JSON')).toBe('')
  expect(contentToPlainText('  ')).toBe('')
})
