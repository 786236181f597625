import { expect, test } from 'vitest'
import { answerCalls } from '../api/fakeApi.ts'
import { openOfficeFile } from './officeFiles.ts'

test('a double-click on a file makes one document of it, and another one when the file was saved over since', async () => {
  const made: { id: string }[] = []
  const file = { sizeBytes: 100 }
  const body = { version: 2, sheets: [{ id: 'a', name: 'A', columns: ['A'], rows: [['1']] }], activeSheet: 0 }
  answerCalls().answer({
    office: { read: async () => ({ ok: true, docType: 'sheet', fileName: 'prices.xlsx', body }) as never },
    documents: {
      create: (draft) => {
        made.push({ ...draft, id: `d${made.length}` })
        return made.at(-1) as never
      },
      list: () => [...made] as never,
    },
    files: { get: () => ({ ...file }) as never },
  })
  expect(await Promise.all([openOfficeFile({ fileId: 'f' }), openOfficeFile({ fileId: 'f' })])).toEqual([true, true])
  await openOfficeFile({ fileId: 'f' })
  expect(made).toMatchObject([{ title: 'prices' }])
  file.sizeBytes = 101
  await openOfficeFile({ fileId: 'f' })
  await openOfficeFile({ fileId: 'f' })
  expect(made).toHaveLength(2)
})
