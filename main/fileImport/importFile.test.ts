import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readGrid } from '../../worker/documents/workbook/readGrid.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { importFile } from './importFile.ts'
import { textToDocBody } from './textToDocBody.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-import-'))
beforeAll(() => {
  const core = createStandInPlatform({ folder })
  setPlatform(core)
  // The reader's process, without the process.
  core.workers.start = () => {
    let tell = (_: unknown) => {}
    return {
      post: (message) => {
        const { id, file, name } = message as { id: number; file: string; name: string }
        queueMicrotask(() => tell({ id, grid: readGrid(readFileSync(file), name) }))
      },
      onMessage: (run) => {
        tell = run
        return () => {}
      },
      onOutput: () => () => {},
      onExit: () => () => {},
      stop: () => {},
    }
  }
})
afterAll(() => {
  setPlatform(null)
  rmSync(folder, { recursive: true })
})
const file = (name: string, text: string) => {
  writeFileSync(join(folder, name), text)
  return join(folder, name)
}
const text = (value: string) => [{ type: 'text', text: value }]
const paragraph = (value: string) => ({ type: 'paragraph', content: text(value) })

test('Markdown becomes the blocks of a page', () => {
  const source = [
    '## Plan',
    '- [x] done',
    '- [ ] next',
    '* one',
    '- [ ] two',
    '1. first',
    '',
    '> a',
    '> b',
    'Intro',
    '# Title',
    '',
    '```js',
    '# code',
    '```',
    '##### five',
  ]
  expect(textToDocBody(source.join('\r\n'), true).content).toEqual([
    { type: 'heading', attrs: { level: 2 }, content: text('Plan') },
    {
      type: 'taskList',
      content: [
        { type: 'taskItem', attrs: { checked: true }, content: [paragraph('done')] },
        { type: 'taskItem', attrs: { checked: false }, content: [paragraph('next')] },
      ],
    },
    {
      type: 'bulletList',
      content: [
        { type: 'listItem', content: [paragraph('one')] },
        { type: 'listItem', content: [paragraph('[ ] two')] },
      ],
    },
    { type: 'orderedList', content: [{ type: 'listItem', content: [paragraph('first')] }] },
    { type: 'blockquote', content: [paragraph('a b')] },
    paragraph('Intro # Title'),
    { type: 'codeBlock', content: text('# code') },
    paragraph('##### five'),
  ])
  expect(textToDocBody('', false)).toEqual({ type: 'doc', content: [{ type: 'paragraph' }] })
  expect(textToDocBody('a\nb\n\n\nc', false).content).toEqual([paragraph('a b'), paragraph('c')])
})

test('files become tables, pages or a sentence', async () => {
  expect(await importFile(file('people.csv', 'Name,,Amount\n"Ann, Lee",x,2\n,,\n'))).toMatchObject({
    kind: 'table',
    title: 'people',
    schema: { columns: [{ label: 'Name' }, { label: 'Column 2' }, { label: 'Amount', type: 'number' }] },
    rows: [{ Name: 'Ann, Lee', 'Column 2': 'x', Amount: '2' }],
  })
  expect(await importFile(file('list.json', '[{"a":1},{"b":true,"a":2.5}]'))).toMatchObject({
    kind: 'table',
    rows: [{ a: '1', b: '' }, {}],
  })
  expect(await importFile(file('report.MARKDOWN', '# Hi'))).toMatchObject({ kind: 'text', targetKind: 'page', title: 'report' })
  expect(await importFile(file('raw.txt', 'as it is'), 'note')).toMatchObject({ targetKind: 'note', content: 'as it is' })
  const page = { type: 'doc', content: [paragraph('x')] }
  expect(await importFile(file('page.json', JSON.stringify(page)))).toMatchObject({ kind: 'page-from-json', content: JSON.stringify(page) })
  expect(await importFile(file('odd.json', '3'))).toMatchObject({ kind: 'page-from-json' })
  for (const [name, content, reason] of [
    ['data.tsv', 'a', 'unsupported'],
    ['letter.docx', 'a', 'docx_not_supported'],
    ['empty.csv', '', 'parse'],
    ['broken.json', '{', 'parse'],
  ] as const)
    expect(await importFile(file(name, content)), name).toMatchObject({ ok: false, reason })
  expect(await importFile(join(folder, 'gone.txt'))).toMatchObject({ ok: false, reason: 'read' })
})
