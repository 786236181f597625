import { expect, test } from 'vitest'
import { parseDeskBuild } from './deskBuild.ts'

const toDocument = (markdown: string) => ({ type: 'doc', content: [{ type: 'text', text: markdown }] })
const parse = (text: string) => parseDeskBuild(text, toDocument)

test('a whole plan is read with ids of its own and pages as rich text', () => {
  const suggestions = [
    { id: ' s2 ', kind: 'page', title: 5, pageMarkdown: '# Plan' },
    { id: 's3', kind: 'page', title: 'B', pageMarkdown: 'x', pageContent: { content: [] } },
    { kind: 'chart' },
    { kind: 'note', title: 'C', reason: 'R', content: 'c' },
    { id: 's2', kind: 'note' },
  ]
  expect(parse(`\`\`\`json\n${JSON.stringify({ intent: 'Say "hi"\n', suggestions })}\n\`\`\``)).toEqual({
    ok: true,
    intent: 'Say "hi"\n',
    recovered: false,
    dropped: 0,
    suggestions: [
      { id: 's2', kind: 'page', title: '', reason: '', pageContent: toDocument('# Plan') },
      { id: 's3', kind: 'page', title: 'B', reason: '', pageContent: { content: [] } },
      { id: 's4', kind: 'note', title: 'C', reason: 'R', content: 'c' },
      { id: 's5', kind: 'note', title: '', reason: '' },
    ],
  })
})

test('a plan that was cut off keeps what is whole', () => {
  const note = (title: string) => ({ kind: 'note', title, content: '}' })
  const text = JSON.stringify({ intent: 'Two', suggestions: [note('A'), note('B'), note('C')] })
  expect(parse(text.slice(0, text.indexOf('"C"')))).toMatchObject({
    ok: true,
    intent: 'Two',
    recovered: true,
    dropped: 1,
    suggestions: [{ id: 's1' }, { id: 's2' }],
  })
  expect(parse('{"intent": "x", "suggestions": [{"kind": "no')).toEqual({ ok: false, reason: 'unreadable', dropped: 1 })
  expect(parse('I cannot do that.')).toEqual({ ok: false, reason: 'no-json' })
})
