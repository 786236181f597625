import { expect, test } from 'vitest'
import { buildAnchorQuote, type CommentAnchor, parseCommentAnchor, resolveCommentAnchor } from './commentAnchors.ts'

const quoted = (text: string, words: string, at = text.indexOf(words)): CommentAnchor => {
  const quote = buildAnchorQuote(text, at, at + words.length)
  return { kind: 'local', from: at, to: at + words.length, ...(quote && { quote }) }
}
const found = (anchor: CommentAnchor, text: string) => {
  const candidate = anchor.kind === 'local' ? anchor : null
  const resolved = resolveCommentAnchor(anchor, text, candidate)
  return resolved.status === 'orphan' ? resolved.reason : [resolved.status, text.slice(resolved.range.from, resolved.range.to)]
}

const text = 'A cup of tea.\nA cup of coffee.'
test.each([
  ['where they were', quoted(text, 'cup'), text, ['ok', 'cup']],
  ['after words before them', quoted(text, 'of tea'), `Now: ${text}`, ['moved', 'of tea']],
  ['with other blanks between them', quoted(text, 'of tea'), 'A  cup of\n  tea.', ['moved', 'of\n  tea']],
  ['told apart by what stands around them', quoted(text, 'cup', 16), `New. ${text}`, ['moved', 'cup']],
  ['never guessed', quoted('a long x', 'x'), 'x or x, x', 'ambiguous'],
  ['gone', quoted(text, 'coffee'), 'A cup of tea.', 'missing'],
])('the words of a comment are found: %s', (_, anchor, now, expected) => expect(found(anchor, now)).toEqual(expected))

test('an anchor is read whoever wrote it, and in its former form too', () => {
  expect(parseCommentAnchor('{"kind":"local","from":9,"to":4,"quote":{"text":""}}')).toEqual({ kind: 'local', from: 4, to: 9 })
  for (const damaged of ['', '[]', '{"kind":"local","from":2,"to":2}', '{"kind":"yjs","start":1}', { kind: 'page' }])
    expect(parseCommentAnchor(damaged)).toBeNull()
  const former = parseCommentAnchor(JSON.stringify({ quote: 'cup', before: 'A ', after: ' of tea', at: 2 }))
  expect(former && found(former, text)).toEqual(['ok', 'cup'])
  const long = 'word '.repeat(60)
  expect(buildAnchorQuote(long, 0, 200)).toEqual({ text: long.slice(0, 160), truncated: true, after: long.slice(200, 224) })
})
