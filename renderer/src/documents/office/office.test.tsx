import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import OfficeHome from './OfficeHome.tsx'

const day = 86_400_000
const now = Date.now()
const document = (id: string, fields: Partial<DocumentMeta> = {}): DocumentMeta => ({
  id,
  docType: 'doc',
  title: id,
  archived: false,
  createdAt: 0,
  updatedAt: now,
  ...fields,
})
let core: FakeCore
beforeEach(() => {
  localStorage.clear()
  core = answerCalls({
    documents: {
      list: () => [document('Letter'), document('Budget', { docType: 'sheet', updatedAt: now - 2 * day })],
      listTrashed: () => [],
      create: ({ docType, title = '', body }) => ({ ...document('made', { docType, title }), body, orgId: null, bodyRev: 0 }),
    },
  })
})
afterEach(() => {
  cleanup()
  useDocumentsStore.setState({ list: [], trashed: [] })
})
const open = (name: string | RegExp) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))

test('a starred document is kept at hand, and what was written on two days stands in two groups', async () => {
  await act(async () => void render(<OfficeHome />))
  await act(async () => void fireEvent.click(screen.getAllByRole('button', { name: 'Star' })[1] as HTMLElement))
  await open(/^Starred/)
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toEqual([expect.stringContaining('Budget')])
  expect(localStorage.getItem('zv.office.starred')).toBe('["Budget"]')
  await open('Recent')
  expect(screen.getAllByRole('heading', { level: 2 })).toHaveLength(2)
})

test('a template makes a document with its content, and opens it', async () => {
  await act(async () => void render(<OfficeHome />))
  await open('Templates')
  await open(/Budget/)
  const [draft] = core.argsOf('documents:create')[0] as [{ title: string; body: unknown }]
  expect(draft.title).toBe('Budget')
  // With room for more beside it.
  expect(normalizeSheetBody(draft.body).sheets[0]?.rows[4]?.slice(0, 5)).toEqual(['Total', '=SUM(B2:B4)', '=SUM(C2:C4)', '=B5-C5', ''])
  expect(useViewStore.getState().view.kind).toBe('document')
})

test('a trash that could not be read is not an empty one', async () => {
  core.answer({
    documents: {
      listTrashed: () => {
        throw new Error('locked')
      },
    },
  })
  await act(async () => void render(<OfficeHome />))
  await open('Trash')
  await screen.findByText('The trash could not be read')
})
