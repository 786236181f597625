import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import type { SuggestedRows } from '../../../../bridge/families/ai.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import type { TableEdit } from '../../lib/stores/tables.ts'
import { AiRows } from './AiRows.tsx'

test('suggested rows bring along the columns that were suggested with them', async () => {
  const answer: SuggestedRows = {
    ok: true,
    rows: [{ name: 'Clay', Price: '12' }, { other: 1 }],
    columnsToAdd: [{ label: 'Price', type: 'number' }],
  }
  answerCalls({ ai: { suggestTableRows: () => answer } })
  const table = { id: 't', schema: { columns: [{ id: 'n', type: 'text-short', label: 'Name', config: {} }] } } as unknown as Table
  const write = vi.fn(async (_edit: TableEdit, _label: string) => {})
  render(<AiRows table={table} write={write} onClose={() => {}} />)
  await userEvent.type(screen.getByLabelText('What the rows are about'), 'materials{Enter}')
  await userEvent.click(await screen.findByText('Add these 2 rows'))
  const [{ schema, create }, label] = write.mock.calls[0] as [TableEdit, string]
  expect([schema?.columns.map((column) => column.label), label]).toEqual([['Name', 'Price'], 'Add 1 row'])
  expect(create).toEqual([{ n: 'Clay', [schema?.columns[1]?.id ?? '']: 12 }])
})
