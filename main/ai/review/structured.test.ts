import { describe, expect, test } from 'vitest'
import { contractFor, extractJson, parseStructured, salvageTruncated } from './index.ts'

const ITEMS = 'Reply with JSON: { "items": ["...", "..."] }'
const ROWS = 'Reply with JSON: { "columnsToAdd": [], "rows": [] }'
const CARDS = 'Reply with JSON: { "suggestions": [] }'

test.each([
  [
    'a fence in prose',
    ITEMS,
    'Sure!\n```json\n{"items": ["a", "}"]}\n```\nDone.',
    { value: { items: ['a', '}'] }, repairs: ['extracted'], text: '{"items":["a","}"]}' },
  ],
  ['a bare list', ITEMS, '["a","b"]', { value: { items: ['a', 'b'] }, repairs: ['normalized'] }],
  ['a comma too many', ROWS, '{"rows":[{"A":"x, ]"},]}', { value: { rows: [{ A: 'x, ]' }] }, repairs: ['trailing-commas'] }],
  [
    'other key names',
    ROWS,
    '{"data":[{"A":1}],"columns":[{"label":"B","type":"text"}]}',
    { value: { rows: [{ A: 1 }], columnsToAdd: [{ label: 'B', type: 'text' }] }, repairs: ['normalized'] },
  ],
  ['nothing to mend', 'JSON please', ' {"a": 1}', { text: ' {"a": 1}', changed: false, contract: null }],
])('reads %s', (_, system, reply, wanted) => {
  expect(parseStructured(reply, 'object', 'doc_rewrite', system)).toMatchObject({ ok: true, ...wanted })
})

test.each([
  ['array', '', '{"a":1}', 'the output must be a JSON array'],
  ['object', '', '{"a":1]', 'no JSON object was found'],
  ['object', '', 'Sorry.', 'no JSON object was found'],
  ['object', ROWS, '{"rows":[{}]}', 'the rows have no cells: fill in each row'],
  ['object', CARDS, '{"kind":"table","title":"Costs"}', 'table "Costs" has no tableSchema.columns'],
  ['object', '', '{"a":"b', 'the JSON was cut off before it closed; reply with a complete, shorter JSON'],
] as const)('an %s for "%s": %s is refused', (shape, system, reply, problem) => {
  expect(parseStructured(reply, shape, 'setup', system)).toMatchObject({ ok: false, problem })
})

test.each([
  [ITEMS, '```json\n{"items":["a","b","c', '{"items":["a","b"]}'],
  [ROWS, '{"rows":[{"A":1},{"A":2,"B', '{"rows":[{"A":1}]}'],
  ['', '{"a":{"b":1,"c":', null],
  ['', '{"a":1}', null],
])('of a cut answer the whole entries stay: %s %s', (system, reply, text) => {
  expect(salvageTruncated(reply, 'object', 'doc_rewrite', system)?.text ?? null).toBe(text)
})

test.each([
  ['```json\n{"code":"```x```"}\n```', '{"code":"```x```"}'],
  ['Here: {"a":{}} ok', '{"a":{}}'],
  ['```\n{"a":\n```', '{"a":'],
  ['No answer.', null],
])('the JSON in %j', (reply, json) => expect(extractJson(reply)).toBe(json))

describe('which output a prompt promises', () => {
  test.each([
    ['document', '"columnsToAdd" "rows" "items": [', 'table-rows'],
    ['chat', '{"reply":"", "answer": "", "sources": []}', 'brain-answer'],
    ['chat', '{"reply":"", "actions": []}', 'chat-envelope'],
    ['agent_step', '{"actions": []}', 'workspace-actions'],
    ['title_backfill', '', 'title-backfill'],
    ['document', 'reply with items', undefined],
  ])('%s: %s', (purpose, system, id) => expect(contractFor(purpose, system)?.id).toBe(id))
})
