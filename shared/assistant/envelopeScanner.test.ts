import { expect, test } from 'vitest'
import { decodeReplyFragment, replyQuoteRole } from './decodeReply.ts'
import { StreamingEnvelopeScanner } from './envelopeScanner.ts'

const envelope = JSON.stringify({
  reply: 'A "quoted" word, a \\ and \u{1f600}: "question": {no}.\n```js\nconst a = {"b": "c"}\n```',
  question: { prompt: 'Which?', options: ['A', 'B'] },
  notes: ['[', { actions: [1] }],
  actions: [{ kind: 'create-task', title: 'A } ] " {', deep: { kind: 'inner' } }, 7, { title: 'kind', kind: 'open-url' }],
}).replace('\u{1f600}', '\\ud83d\\ude00')

test.each([1, 2, 3, 7, 64, 10_000])('reads the same in pieces of %i', (size) => {
  const scanner = new StreamingEnvelopeScanner()
  const seen: string[] = []
  const found: { reply?: string; question?: object; kinds: string[]; items: object[] } = { kinds: [], items: [] }
  for (let at = 0; at < envelope.length; at += size) {
    scanner.push(envelope.slice(at, at + size))
    seen.push(scanner.peekReply() ?? '')
    found.reply ??= scanner.extractReply() ?? undefined
    found.question ??= scanner.extractObjectField('question') ?? undefined
    for (let kind = scanner.nextKind(); kind; kind = scanner.nextKind()) found.kinds.push(kind)
    for (let item = scanner.nextItem(); item; item = scanner.nextItem()) found.items.push(item)
  }
  const whole = JSON.parse(envelope)
  expect(found).toEqual({
    reply: whole.reply,
    question: whole.question,
    kinds: ['create-task', 'open-url'],
    items: [whole.actions[0], whole.actions[2]],
  })
  // What is shown only ever grows, and never holds half a sign.
  expect(seen.every((text, at) => text.startsWith(seen[at - 1] ?? '') && !/\p{Surrogate}/u.test(text))).toBe(true)
  expect(scanner.isWhole).toBe(true)
})

test.each([
  ['" and more', 'content'],
  ['", "act', 'unknown'],
  ['", "actions"', 'unknown'],
  ['", "actions" :', 'close'],
  ['", "actions" of', 'content'],
  ['"}\n```', 'close'],
  ['"} is JSON', 'content'],
  ['"  ', 'unknown'],
])('judges %j as %s', (text, role) => expect(replyQuoteRole(text, 0)).toBe(role))

test('keeps what is no escape', () => expect(decodeReplyFragment('a\\n\\x\\u12\\u0041\\')).toBe('a\n\\x\\u12A\\'))

test('looks at each character once', () => {
  const text = JSON.stringify({ reply: 'word '.repeat(40_000), actions: [{ kind: 'create-page', body: 'x'.repeat(600_000) }] })
  const scanner = new StreamingEnvelopeScanner()
  for (let at = 0; at < text.length; at += 4) {
    scanner.push(text.slice(at, at + 4))
    scanner.nextItem()
  }
  // Reading the open action anew at each piece would take minutes.
  expect(scanner.replyLength).toBe(200_000)
})
