import { expect, test } from 'vitest'
import type { TableChange } from '../../../../shared/records/table.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { applyTableAi } from './tableAi.ts'

test('columns, rows and words that somebody adds while the model answers stay, and are not made twice', async () => {
  const column = (id: string, label: string) => ({ id, type: 'text-short', label, config: {} }) as const
  const store = useTableStore.getState()
  const sent: TableChange[] = []
  answerCalls({
    tables: {
      get: () => ({ id: 'T', taskId: 'd', title: 'Fair', schema: { columns: [column('n', 'Name')] }, createdAt: 1, updatedAt: 1 }),
      listRows: () => [],
      change: (_id: string, change: TableChange) => void sent.push(change),
    },
    ai: {
      async suggestTableRows() {
        await store.change('T', { schema: { columns: [column('n', 'Name'), column('p', 'Phone')] }, create: [{ n: 'Ann', p: '0171' }] })
        const rows = [{ Name: 'Ann', Phone: '1', Stand: '7' }, { Name: 'Ben' }]
        return { ok: true, columnsToAdd: [{ label: 'Stand', type: 'text-short' }], rows }
      },
    },
  } as object)
  expect(await applyTableAi('T', 'Ann sells cups at stand 7')).toEqual({ ok: true, rows: 2 })
  const { tables, rows } = useTableStore.getState()
  expect(tables.T?.schema.columns.map(({ label }) => label)).toEqual(['Name', 'Phone', 'Stand'])
  expect(rows.T?.map(({ cells }) => Object.values(cells))).toEqual([['Ann', '0171', '7'], ['Ben']])
  expect(sent).toHaveLength(2)
})
