import { expect, test } from 'vitest'
import { plainLines } from './editing.ts'
import { docOf, paragraphsOf } from './schema.ts'

test('plain text comes and goes line for line, and looks like the line that it comes into', () => {
  const doc = docOf([{ listStyle: 'bullet', runs: [{ text: 'Kiln', bold: true }] }])
  const lines = plainLines.clipboardTextParser(' one\r\n\nTwo', doc.resolve(5))
  const after = doc.replace(5, 5, lines)
  expect(paragraphsOf(after)).toEqual([
    { listStyle: 'bullet', runs: [{ text: 'Kiln one', bold: true }] },
    { listStyle: 'bullet', runs: [{ text: '', bold: true }] },
    { listStyle: 'bullet', runs: [{ text: 'Two', bold: true }] },
  ])
  expect(plainLines.clipboardTextSerializer(after.slice(0, after.content.size))).toBe('Kiln one\n\nTwo')
})
