import { expect, test } from 'vitest'
import { answerCalls } from '../api/fakeApi.ts'
import { openOfficeFile } from './officeFiles.ts'

test('a double-click on a file makes one document of it', async () => {
  const made: unknown[] = []
  const body = { version: 2, sheets: [{ id: 'a', name: 'A', columns: ['A'], rows: [['1']] }], activeSheet: 0 }
  answerCalls().answer({
    office: { read: async () => ({ ok: true, docType: 'sheet', fileName: 'prices.xlsx', body }) as never },
    documents: {
      create: (draft) => {
        made.push(draft.title)
        return { id: `d${made.length}`, ...draft } as never
      },
      list: () => [],
    },
  })
  expect(await Promise.all([openOfficeFile({ fileId: 'f' }), openOfficeFile({ fileId: 'f' })])).toEqual([true, true])
  expect(made).toEqual(['prices'])
})
