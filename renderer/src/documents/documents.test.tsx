import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Document } from '../../../shared/records/document.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { DocumentHost, useNewerBodies } from '../lib/documents/newerBody.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { noteMadeHere } from '../lib/stores/madeHere.ts'
import { TitleField } from './TitleField.tsx'
import { IN_TRASH, useHostedDocument } from './useHostedDocument.ts'

let core: FakeCore
const document = (id: string, more: Partial<Document> = {}): Document => ({
  id,
  docType: 'doc',
  title: id,
  body: {},
  archived: false,
  createdAt: 0,
  updatedAt: Date.now(),
  orgId: null,
  bodyRev: 0,
  ...more,
})
beforeEach(() => {
  vi.useFakeTimers()
  core = answerCalls({
    documents: {
      get: (id: string) => (id === 'gone' ? null : document(id)),
      create: (draft) => document('made', { title: draft.title }),
    },
    widgets: { update: (id, patch) => ({ id, ...patch }) as Widget },
  })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})
const later = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

test('a title is passed on when the typing pauses, and an older answer takes no letter back', () => {
  const onCommit = vi.fn()
  const shown = render(<TitleField title="Old" placeholder="Untitled" onCommit={onCommit} />)
  const field = screen.getByLabelText<HTMLInputElement>('Title')
  for (const value of ['N', 'Ne', 'New']) fireEvent.change(field, { target: { value } })
  shown.rerender(<TitleField title="Ne" placeholder="Untitled" onCommit={onCommit} />)
  expect(field.value).toBe('New')
  vi.advanceTimersByTime(600)
  expect(onCommit.mock.calls).toEqual([['New']])
  fireEvent.change(field, { target: { value: 'New day' } })
  vi.advanceTimersByTime(600)
  // A slow answer comes after more was passed on.
  shown.rerender(<TitleField title="New" placeholder="Untitled" onCommit={onCommit} />)
  expect(field.value).toBe('New day')
  fireEvent.change(field, { target: { value: ' ' } })
  fireEvent.blur(field)
  expect(onCommit.mock.calls).toEqual([['New'], ['New day']])
})

test('Escape brings the earlier name back, but keeps the first one of a new document', () => {
  const nameThenEscape = (newId?: string) => {
    const onCommit = vi.fn()
    render(<TitleField title="Untitled diagram" placeholder="Untitled" onCommit={onCommit} newId={newId} />)
    const field = screen.getByLabelText<HTMLInputElement>('Title')
    field.focus()
    fireEvent.change(field, { target: { value: 'Heating' } })
    fireEvent.keyDown(field, { key: 'Escape' })
    cleanup()
    return onCommit.mock.calls
  }
  noteMadeHere('new')
  expect([nameThenEscape('new'), nameThenEscape('new')]).toEqual([[['Heating']], []])
})

const Host = ({ widget }: { widget: Widget }) => <p>{useHostedDocument(widget, 'doc', 'Document').document?.title ?? 'loading'}</p>

test('a widget without a document gets exactly one', async () => {
  const widget = { id: 'w', kind: 'doc', title: 'Plan', content: '' } as Widget
  render(
    <>
      <Host widget={widget} />
      <Host widget={widget} />
    </>,
  )
  await later()
  expect(screen.getAllByText('Plan')).toHaveLength(2)
  expect(core.argsOf('documents:create')).toEqual([[{ docType: 'doc', title: 'Plan' }]])
})

test('a widget whose document is not here yet keeps its name and makes no other', async () => {
  const before = core.argsOf('documents:create').length
  render(<Host widget={{ id: 'early', kind: 'doc', title: 'Plan', content: 'on-its-way' } as Widget} />)
  await later()
  expect([core.argsOf('documents:create').length - before, screen.queryByText('Plan')]).toEqual([0, null])
})

test('a document that is called as its widget is renamed with it, and keeps a name of its own', async () => {
  const named = (title: string) => <Host widget={{ id: 'w', kind: 'doc', title, content: 'Invoice 7' } as Widget} />
  const { rerender } = render(named('Invoice 7'))
  await later()
  rerender(named('Invoice 8'))
  expect(screen.queryByText('Invoice 8')).not.toBeNull()
  cleanup()
  const other = render(named('For Ana'))
  await later()
  other.rerender(named('For Ben'))
  expect(screen.queryByText('Invoice 7')).not.toBeNull()
})

let heard: unknown[]
function Editor({ name, onChange }: { name: string; onChange: (body: string) => void }) {
  useNewerBodies('letter', ({ body }) => heard.push([name, body]))
  return <input aria-label={name} onChange={({ target }) => onChange(target.value)} />
}
function Shown({ id }: { id: string }) {
  const { host, change } = useHostedDocument({ id, kind: 'doc', title: '', content: 'letter' } as Widget, 'doc', 'Document')
  return (
    <DocumentHost value={host}>
      <Editor name={id} onChange={change} />
    </DocumentHost>
  )
}

test('a document shown twice brings what is typed to the other editor only', async () => {
  heard = []
  let stored = document('letter')
  core.answer({
    documents: {
      get: () => stored,
      listTrashed: () => [],
      updateBody: (_, body) => {
        stored = { ...stored, body, bodyRev: stored.bodyRev + 1 }
        return { ok: true, doc: stored }
      },
    },
  })
  render(
    <>
      <Shown id="left" />
      <Shown id="right" />
    </>,
  )
  await later()
  fireEvent.change(screen.getByLabelText('left'), { target: { value: 'Dear Ana' } })
  await later(600)
  core.tell('documents:changed', 'letter', stored.bodyRev)
  await later()
  expect(heard).toEqual([['right', 'Dear Ana']])
})

function Card() {
  const { document: shown, error } = useHostedDocument({ id: 'w', kind: 'doc', content: 'letter' } as Widget, 'doc', 'Document')
  return <p>{error ?? JSON.stringify(shown?.body)}</p>
}

test('a document that is thrown away elsewhere takes no more words, and comes back as it was left', async () => {
  let stored = document('letter', { title: 'Letter' })
  let isTrashed = false
  core.answer({
    documents: {
      get: () => stored,
      list: () => (isTrashed ? [] : [stored]),
      listTrashed: () => (isTrashed ? [stored] : []),
      delete: () => {
        isTrashed = true
        return true
      },
      restore: () => {
        isTrashed = false
        return true
      },
    },
  })
  const { remove, restore } = useDocumentsStore.getState()
  render(<Card />)
  await later()
  await act(() => remove('letter'))
  await later()
  screen.getByText(IN_TRASH)
  stored = { ...stored, body: 'Dear Ana', bodyRev: 3 }
  await act(() => restore('letter'))
  await later()
  screen.getByText('"Dear Ana"')
})
