import { expect, test } from 'vitest'
import { findMentionQuery, type Mention, mentionToken, splitMentionSegments } from './mentions.ts'

test('a mention survives being text, whatever its title and ids hold', () => {
  const mention: Mention = { kind: 'widget', id: 'a/b (1)?', title: 'Q3 [draft] \\ plan', taskId: 'd&1' }
  expect(splitMentionSegments(`see ${mentionToken(mention)}!`)).toMatchObject([{ text: 'see ' }, { mention }, { text: '!' }])
  expect(splitMentionSegments('@[x](ombrix://nothing) @[y](https://x.example)')).toHaveLength(1)
})

test.each([
  ['ask @ma', 7, 'ma'],
  ['(@', 2, ''],
  ['mail@ma', 7, null],
  ['@ma ya', 6, null],
  ['@[x](', 5, null],
])('"%s" at %i asks for %s', (text, caret, query) => expect(findMentionQuery(text, caret)?.query ?? null).toBe(query))
