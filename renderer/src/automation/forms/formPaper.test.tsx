import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { type Answers, FormPaper } from './FormPaper.tsx'

afterEach(cleanup)

const columns: TableColumn[] = [{ id: 'c', type: 'number', label: 'Estimate', config: {} }]
let answers: Answers
function Fill() {
  const [own, setOwn] = useState<Answers>({ cells: {}, round: 0 })
  answers = own
  return <FormPaper form={{ id: 'f', title: 'Repair', description: '', tableId: 't' }} columns={columns} answers={own} onAnswers={setOwn} />
}

test('an answer that cannot be read is asked for again, and amounts are read as people write them', () => {
  const core = answerCalls()
  render(<Fill />)
  const field = screen.getByRole('textbox', { name: 'Estimate' })
  const type = (text: string) => {
    fireEvent.change(field, { target: { value: text } })
    fireEvent.blur(field)
  }
  type('ca. 60')
  fireEvent.submit(screen.getByRole('form'))
  expect(screen.getByRole('alert').textContent).toContain('“Estimate” is no number')
  expect([core.asked, document.activeElement]).toEqual([[], field])
  type('€ 89,50')
  expect(answers.cells).toEqual({ c: 89.5 })
})

test('once an answer is saved the next one begins in the first field', async () => {
  const table = { id: 't', taskId: null, title: 'Repair', schema: { columns }, createdAt: 0, updatedAt: 0 }
  const change = vi.fn()
  answerCalls({ tables: { get: () => table, listRows: () => [], change } })
  render(<Fill />)
  const user = userEvent.setup()
  await user.click(screen.getByRole('textbox', { name: 'Estimate' }))
  for (const answer of ['60{Tab}{Enter}', '{Enter}70{Enter}']) {
    await user.keyboard(answer)
    await vi.waitFor(() => expect(document.activeElement).toHaveProperty('value', ''))
  }
  expect(change.mock.calls.map(([, { create }]) => create[0].cells)).toEqual([{ c: 60 }, { c: 70 }])
})
