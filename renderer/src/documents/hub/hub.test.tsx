import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { defineScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import DocumentsView from './DocumentsView.tsx'
import { editedAgo } from './kinds.ts'
import OfficeScreen from './OfficeScreen.tsx'

let core: FakeCore
const letter: DocumentMeta = { id: 'letter', docType: 'doc', title: 'Letter', archived: false, createdAt: 0, updatedAt: 0 }
beforeEach(() => {
  vi.useFakeTimers()
  core = answerCalls({
    documents: { list: () => [letter], listTrashed: () => [], reindex: () => null },
    fileManager: { locateDocument: () => null },
  })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  useDocumentsStore.setState({ list: [] })
})
const later = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

test.each([
  [20, 'just now'],
  [90, '2 min ago'],
  [59.6 * 60, '1h ago'],
  [30 * 3600, '1d ago'],
])('%d seconds ago reads "%s"', (seconds, text) => expect(editedAgo(0, seconds * 1000)).toBe(text))

test.each(['suite', 'forms', 'reports'] as const)('the application "%s" leads to its own screen, pressed once or twice', (app) => {
  defineScreen(app, async () => ({ default: () => null }))
  useViewStore.setState({ view: { kind: 'office', app } })
  render(<OfficeScreen app={app} />)
  expect(useViewStore.getState().view).toEqual({ kind: app })
  act(() => useViewStore.getState().goOffice(app))
  expect(useViewStore.getState().view).toEqual({ kind: app })
})

test('blanks are no prompt, and a failed creation says what to do', async () => {
  core.answer({ documents: { generate: () => ({ ok: false, error: 'no key', needsApiKey: true }) } })
  render(<DocumentsView />)
  await later()
  expect(screen.getByTestId('doc-recent-card').textContent).toContain('Letter')
  const prompt = screen.getByLabelText('What it should say')
  const create = screen.getByRole<HTMLButtonElement>('button', { name: 'Create with AI' })
  fireEvent.change(prompt, { target: { value: '   ' } })
  fireEvent.keyDown(prompt, { key: 'Enter', ctrlKey: true })
  expect(create.disabled).toBe(true)
  fireEvent.change(prompt, { target: { value: ' a letter ' } })
  fireEvent.keyDown(prompt, { key: 'Enter', ctrlKey: true })
  await later()
  expect(core.argsOf('documents:generate')).toEqual([[{ docType: 'doc', prompt: 'a letter' }]])
  expect(screen.getByRole('alert').textContent).toContain('Settings → AI')
})

test('a long list is searched by the words of its names, in any order', async () => {
  const names = ['Budget of the kiln', 'Kiln manual', ...Array.from({ length: 25 }, (_, at) => `Letter ${at}`)]
  core.answer({ documents: { list: () => names.map((title, at) => ({ ...letter, id: `d${at}`, title })) } })
  render(<DocumentsView />)
  await later()
  const shown = () => screen.getAllByTestId('doc-recent-card').length
  expect(shown()).toBe(27)
  const field = screen.getByRole('searchbox', { name: 'Search documents' })
  fireEvent.change(field, { target: { value: 'kiln budget' } })
  expect(screen.getByTestId('doc-recent-card').textContent).toContain('Budget of the kiln')
  fireEvent.keyDown(field, { key: 'Escape' })
  expect(shown()).toBe(27)
})

test('the trash of an application holds its own documents, and never work widgets', async () => {
  const gone = (['doc', 'sheet', 'widget'] as const).map((docType) => ({ ...letter, id: docType, docType, title: `Old ${docType}` }))
  core.answer({ documents: { listTrashed: () => gone } })
  const { rerender } = render(<DocumentsView />)
  await later()
  expect(screen.getByRole('button', { name: /^.*Trash/ }).textContent).toContain('Trash (2)')
  rerender(<DocumentsView app="write" />)
  fireEvent.click(screen.getByRole('button', { name: /Trash \(1\)/ }))
  expect(screen.getByText('Old doc')).toBeTruthy()
})
