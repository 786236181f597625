import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { withEnding } from './fileEnding.ts'

test('a file gets the ending that nobody typed, and replaces none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-ending-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'Letter.docx'), '')
  const word = { filters: [{ name: 'Word', extensions: ['docx'] }], startAt: 'Untitled.docx' }
  const named = async (name: string, how: Parameters<typeof withEnding>[1]) =>
    (await withEnding(join(folder, name), how)).slice(folder.length + 1)
  expect(await named('Letter.DOCX', word)).toBe('Letter.DOCX')
  expect(await named('Letter', word)).toBe('Letter (2).docx')
  expect(await named('Version 1.2', word)).toBe('Version 1.2.docx')
  expect(await named('May', { startAt: '/home/ann/bill 7.pdf' })).toBe('May.pdf')
  expect(await named('May.txt', { startAt: 'bill.pdf' })).toBe('May.txt')
  expect(await named('May', { startAt: 'Bill No. 12' })).toBe('May')
})
