import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
// Loaded here, so that no case waits for the editor's schema.
import '../../lib/pastePayload/htmlNodes.ts'
import { AddDocumentDialog } from './AddDocumentDialog.tsx'

afterEach(cleanup)
const press = (name: string) => act(async () => void fireEvent.click(await screen.findByText(name)))

test('a document is found by its title, or read from a file', async () => {
  const list = [
    { id: 'a', docType: 'doc', title: 'Kiln manual' },
    { id: 'b', docType: 'doc', title: 'Prices' },
    { id: 'c', docType: 'sheet', title: 'Kiln costs' },
  ] as DocumentMeta[]
  const core = answerCalls({
    documents: { list: () => list, create: (draft) => ({ ...draft, id: 'new' }) as never },
    office: { importDocx: () => ({ ok: false }) },
  })
  const onPicked = vi.fn()
  render(<AddDocumentDialog docType="doc" onPicked={onPicked} onClose={() => {}} />)
  await screen.findByText('Prices')
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: ' kiln' } })
  expect(screen.queryByText('Prices')).toBeNull()
  expect(screen.queryByText('Kiln costs')).toBeNull()
  await press('Kiln manual')

  await press('Import a file')
  expect(screen.queryByRole('alert')).toBeNull()
  core.answer({ office: { importDocx: () => ({ ok: false, error: 'That file is damaged.' }) } })
  await press('Import a file')
  expect(screen.getByRole('alert').textContent).toBe('That file is damaged.')
  core.answer({ office: { importDocx: () => ({ ok: true, fileName: 'Report.DOCX', html: '<p>Sales</p><script>x</script>' }) } })
  await press('Import a file')
  await vi.waitFor(() => expect(onPicked.mock.calls).toEqual([['a'], ['new']]), 20_000)
  expect(core.argsOf('documents:create')).toMatchObject([
    [{ docType: 'doc', title: 'Report', body: { type: 'doc', content: [{ type: 'paragraph', content: [{ text: 'Sales' }] }] } }],
  ])
})
