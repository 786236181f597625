import { expect, test } from 'vitest'
import { movedCaret } from './GrowingText.tsx'

test.each([
  ['nothing before it changed', 'Dues are| 40', 'Dues are 40 a year', 'Dues are| 40 a year'],
  ['words came before it', 'Dues are| 40', 'Draft. Dues are 40', 'Draft. Dues are| 40'],
  ['words came before and behind the end', 'Prices stay|', 'Draft. Prices stay Jo sings', 'Draft. Prices stay| Jo sings'],
  ['another text', 'Dues|', 'Songs for May', 'Songs for May|'],
])('a caret stays behind its words when %s', (_, before, now, expected) => {
  const caret = movedCaret(before.replace('|', ''), now, before.indexOf('|'))
  expect(`${now.slice(0, caret)}|${now.slice(caret)}`).toBe(expected)
})
