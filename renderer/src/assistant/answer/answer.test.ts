import { expect, test } from 'vitest'
import type { ChatProposal, CitedSource, TurnTrace } from '../../../../shared/assistant/types.ts'
import { groundingNote, markFindingSpans } from './grounding.ts'
import { buildReplyBlocks } from './replyBlocks.ts'
import { sourceTarget } from './sources.ts'
import { buildTraceRows, traceSummary } from './traceRows.ts'
import { trimUnfinishedMarkdown } from './trimMarkdown.ts'

const source = (n: number, docType = 'doc'): CitedSource => ({ n, docId: `d${n}`, title: `Source ${n}`, docType, snippet: '' })

test('only what is cited is named under an answer', () => {
  const proposal = { id: 'p', kind: 'create-task', title: 'Desk' } satisfies ChatProposal
  const blocks = buildReplyBlocks({ content: 'So [2] it is. `[1]`' }, [proposal], [source(1), source(2), source(3)])
  expect(blocks.map(({ type }) => type)).toEqual(['text', 'sources', 'actions'])
  expect(blocks[1]).toMatchObject({ sources: [{ n: 2 }] })
  expect(buildReplyBlocks({ content: ' ' }, [proposal], [source(1)]).map(({ type }) => type)).toEqual(['actions'])
})

test.each([
  ['web', 'HTTPS://a.b', { kind: 'url', url: 'HTTPS://a.b' }],
  ['web', 'javascript:alert(1)', null],
  ['email', 'mail:42', { kind: 'email', uid: 42 }],
  ['email', '42', null],
  ['task', 'd', { kind: 'desk', id: 'd' }],
  ['sheet', 'd', { kind: 'document', id: 'd' }],
  ['calendar', 'd', { kind: 'appointment', id: 'd' }],
  [' Sticky ', 'w', { kind: 'widget', id: 'w' }],
  ['constructor', 'w', null],
  ['doc', '', null],
])('a source of type %j with the id %j opens %j', (docType, docId, target) => expect(sourceTarget({ docType, docId })).toEqual(target))

test('details to check are marked, the longest first', () => {
  const findings = [
    { span: '42', reason: 'a' },
    { span: '42 kg', reason: 'b' },
  ]
  expect(markFindingSpans('42 kg of 42', findings)).toEqual([{ text: '42 kg', reason: 'b' }, { text: ' of ' }, { text: '42', reason: 'a' }])
  const span = { span: '', kind: 'number', confidence: 'high', reason: '' } as const
  expect(groundingNote({ repaired: [span], flagged: [span, span] })).toBe(
    'One detail your documents do not support was taken out; 2 details are not in your documents: check them before relying on this.',
  )
  expect(groundingNote({ repaired: [], flagged: [] })).toBeNull()
})

test.each([
  ['So **bo', 'So '],
  ['So **bold** and *', 'So **bold** and *'],
  ['text `co', 'text '],
  ['see [the si', 'see '],
  ['see ![pic](http', 'see '],
  ['a [link](b) end', 'a [link](b) end'],
  ['one\n##', 'one'],
  ['one\n| a | b |', 'one'],
  ['| a |\n|---|\n| 1', '| a |\n|---|'],
  ['code:\n```js\nlet', 'code:\n'],
  [`**${'x'.repeat(200)}`, `**${'x'.repeat(200)}`],
])('of %j so much is shown', (text, shown) => expect(trimUnfinishedMarkdown(text)).toBe(shown))

const trace = (more: Partial<TurnTrace>): TurnTrace => ({
  status: 'running',
  startedAt: 0,
  retrievedAt: null,
  retrievalMs: null,
  repliedAt: null,
  completedAt: null,
  mentions: [],
  sources: [],
  semantic: null,
  semanticCoverage: null,
  searched: null,
  poolTimings: null,
  tools: [],
  activity: null,
  error: null,
  ...more,
})
const tool = { index: 0, kind: 'create-table', label: 'Table' }
test.each<[string, Partial<TurnTrace>, string, string | null, string]>([
  ['begins', {}, '', 'Searching your workspace…', 'No sources used'],
  ['reads', { retrievedAt: 1, sources: [source(1)], searched: { workspace: false, web: false } }, '', 'Reading Source 1…', '1 source'],
  [
    'prepares',
    { retrievedAt: 1, repliedAt: 2, activity: { ...tool, label: 'Building a table' } },
    'retrieve answer',
    'Building a table…',
    'No sources used',
  ],
  ['is done', { status: 'done', retrievedAt: 1, repliedAt: 2, completedAt: 3, tools: [tool] }, 'retrieve answer tools', null, '1 tool'],
  ['fails', { status: 'error', retrievedAt: 1, completedAt: 3, error: ' ' }, 'retrieve', null, 'Failed'],
])('a turn that %s says so', (_, more, rows, active, summary) => {
  const built = buildTraceRows(trace(more), 0)
  expect([built.completed.map(({ key }) => key).join(' '), built.active?.label ?? null, traceSummary(trace(more))]).toEqual([
    rows,
    active,
    summary,
  ])
  expect(built.error?.label).toBe(more.status === 'error' ? 'The request failed.' : undefined)
})
