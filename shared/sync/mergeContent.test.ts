import { expect, test } from 'vitest'
import { mergeContent } from './mergeContent.ts'

const map = (...labels: string[]) =>
  JSON.stringify({ root: { id: 'root', label: 'Fair', children: labels.map((label) => ({ id: label, label, children: [] })) } })

test('ideas of both stand in a map in which two people begin at once, and in one that was there', () => {
  expect(mergeContent('', map('Ada', 'Ben'), map('Tom'))?.content).toBe(map('Ada', 'Ben', 'Tom'))
  expect(mergeContent(map('Ada'), map('Ada', 'Ben'), map('Ada', 'Tom'))?.content).toBe(map('Ada', 'Ben', 'Tom'))
})
