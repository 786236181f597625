import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ReadyJson } from '../../bridge/wire.ts'
import { textToDocBody } from '../../worker/documents/draft/textToDocBody.ts'
import { readForPage } from '../../worker/documents/forPage.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { importFile } from './importFile.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-import-'))
beforeAll(() => {
  const core = createStandInPlatform({ folder })
  setPlatform(core)
  // The reader's process, without the process.
  core.workers.start = () => {
    let tell = (_: unknown) => {}
    return {
      post: (message) => {
        const request = message as { id: number; file: string; kind: string }
        void (async () => tell({ id: request.id, json: await readForPage(readFileSync(request.file), request) }))().catch((error) =>
          tell({ id: request.id, error: String(error) }),
        )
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

/** As the page gets it. */
async function imported(path: string, targetKind?: string): Promise<unknown> {
  const answer = await importFile(path, targetKind)
  return answer instanceof ReadyJson ? JSON.parse(Buffer.concat(answer.pieces.map((piece) => Buffer.from(piece))).toString()) : answer
}

test('files become tables, pages or a sentence', async () => {
  expect(await imported(file('people.csv', 'Name,,Amount\n"Ann, Lee",x,2\n,,\n'))).toMatchObject({
    kind: 'table',
    title: 'people',
    schema: { columns: [{ label: 'Name' }, { label: 'Column 2' }, { label: 'Amount', type: 'number' }] },
    rows: [{ Name: 'Ann, Lee', 'Column 2': 'x', Amount: '2' }],
  })
  expect(await imported(file('list.json', '[{"a":1},{"b":true,"a":2.5}]'))).toMatchObject({
    kind: 'table',
    rows: [{ a: '1', b: '' }, {}],
  })
  expect(await imported(file('report.MARKDOWN', '# Hi'))).toMatchObject({ kind: 'text', targetKind: 'page', title: 'report' })
  expect(await imported(file('raw.txt', 'as it is'), 'note')).toMatchObject({ targetKind: 'note', content: 'as it is' })
  const page = { type: 'doc', content: [paragraph('x')] }
  expect(await imported(file('page.json', JSON.stringify(page)))).toMatchObject({ kind: 'page-from-json', content: JSON.stringify(page) })
  expect(await imported(file('odd.json', '3'))).toMatchObject({ kind: 'page-from-json' })
  for (const [name, content, reason] of [
    ['data.tsv', 'a', 'unsupported'],
    ['letter.docx', 'a', 'docx_not_supported'],
    ['empty.csv', '', 'parse'],
    ['broken.json', '{', 'parse'],
  ] as const)
    expect(await imported(file(name, content)), name).toMatchObject({ ok: false, reason })
  expect(await imported(join(folder, 'gone.txt'))).toMatchObject({ ok: false, reason: 'read' })
})
