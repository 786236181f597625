import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Editor } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Snippet, SnippetBody } from '../../../shared/records/snippet.ts'
import { sessionOf } from '../../../shared/snippets/sessions.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { snippetLibrary } from '../lib/services/snippets.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { openSaveSnippet, openSnippetLibrary, useSnippetDialogs } from './dialogs.ts'
import SnippetEmbedView from './embed/SnippetEmbedView.tsx'
import { withSnippetTexts } from './embed/withSnippetTexts.ts'
import { followSnippets } from './provide.start.ts'
import SaveSnippet from './SaveSnippet.tsx'
import SnippetLibrary from './SnippetLibrary.tsx'
import { registerSnippetTarget, useSnippetStore } from './snippetStore.ts'

const words = (text: string): SnippetBody => ({ kind: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }], text })
const snippet = (id: string, more: Partial<Snippet> = {}): Snippet => ({
  ...{ id, kind: 'doc', name: id, description: '', body: words(`Words of ${id}`), tags: [], scope: 'personal', orgId: 'personal' },
  ...{ authorId: null, revision: 1, usageCount: 0, createdAt: 1, updatedAt: 1 },
  ...more,
})
let core: FakeCore
let stored: Map<string, Snippet>
const used = vi.fn()
beforeEach(() => {
  stored = new Map(
    [snippet('Greeting', { tags: ['Mail'] }), snippet('Prices', { kind: 'sheet', body: { kind: 'sheet', rows: [['Hello']] } })].map(
      (one) => [one.id, one],
    ),
  )
  core = answerCalls({
    snippets: {
      list: () => [...stored.values()],
      get: (id) => stored.get(id) ?? null,
      recordUse: used,
      delete: (id) => (stored.delete(id) ? { ok: true } : { ok: false, error: 'Gone.' }),
      create: (draft) => ({ ok: true, snippet: snippet('new', draft as Partial<Snippet>) }),
      update(id, { body, expectedRevision }) {
        const now = stored.get(id) as Snippet
        if (expectedRevision !== now.revision) return { ok: false, error: 'Changed elsewhere.', conflictWith: now }
        const next = { ...now, body: body ?? now.body, revision: now.revision + 1 }
        stored.set(id, next)
        return { ok: true, snippet: next }
      },
    },
  })
  useSnippetStore.setState({ snippets: [], targets: new Map(), error: null })
  used.mockReset()
})
afterEach(cleanup)

test('a piece is found by its words and goes into the open place, as it can take it', async () => {
  const insert = vi.fn(() => ({ ok: true as const, notice: null }))
  const end = registerSnippetTarget({ id: 'd', label: '“Plan”', accepts: ['doc'], host: 'doc', insert })
  openSnippetLibrary({ targetId: 'd' })
  render(<SnippetLibrary />)
  await screen.findByText('Greeting')
  expect(screen.getAllByRole('button', { name: 'Live' })).toHaveLength(1)
  await userEvent.type(screen.getByRole('searchbox'), 'MAIL')
  expect(screen.queryByText('Prices')).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: 'Live' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(insert).toHaveBeenCalledWith(expect.objectContaining({ id: 'Greeting' }), 'live')
  expect([used.mock.calls.length, useSnippetStore.getState().snippets[0]?.usageCount]).toEqual([1, 1])
  end()
  expect(await useSnippetStore.getState().insert(snippet('Greeting'), 'duplicate', 'd')).toBe(false)
  expect(useSnippetStore.getState().error).toBe('That place is no longer open.')
})

test('a place that refuses says why, and no use is counted', async () => {
  registerSnippetTarget({ id: 'd', label: 'This drawing', accepts: ['doc'], insert: () => ({ ok: false }) })
  const { insert } = useSnippetStore.getState()
  const told = async (mode: 'duplicate' | 'live') => [await insert(snippet('x'), mode, 'd'), useSnippetStore.getState().error]
  expect(await told('duplicate')).toEqual([false, 'This drawing did not take the snippet.'])
  expect(await told('live')).toEqual([false, 'This drawing cannot take a live snippet.'])
  expect(used).not.toHaveBeenCalled()
})

test('saving asks for a name, keeps the tags, and saves once', async () => {
  const onSaved = vi.fn()
  openSaveSnippet({ body: words('Pay soon'), onSaved })
  const { rerender } = render(<SaveSnippet />)
  await userEvent.click(screen.getByRole('button', { name: 'Save snippet' }))
  expect(screen.getByRole('alert').textContent).toBe('Give the snippet a name so you can find it later.')
  await userEvent.type(screen.getByPlaceholderText('legal, proposal'), 'a, , b')
  await userEvent.type(screen.getByLabelText('Name'), 'Terms{Control>}{Enter}{Enter}{/Control}')
  await waitFor(() => expect(onSaved).toHaveBeenCalledTimes(1))
  expect(useSnippetStore.getState().snippets).toMatchObject([{ name: 'Terms', tags: ['a', 'b'], scope: 'personal' }])
  openSaveSnippet({ body: { kind: 'slide', elements: [] } })
  rerender(<SaveSnippet />)
  expect(await screen.findByText(/nothing in the selection to save/)).toBeTruthy()
})

test('a deleted piece comes back as it was', async () => {
  const { remove, refresh } = useSnippetStore.getState()
  await refresh()
  const before = useSnippetStore.getState().snippets.find(({ id }) => id === 'Greeting')
  await remove('Greeting')
  expect(useSnippetStore.getState().snippets).toHaveLength(1)
  await useUndoStore.getState().undo()
  expect(useSnippetStore.getState().snippets).toContainEqual(before)
})

test('a live piece follows its changes, shows what it cannot edit, and never itself', async () => {
  followSnippets()
  render(
    <>
      <SnippetEmbedView snippetId="Greeting" />
      <SnippetEmbedView snippetId="Prices" />
    </>,
  )
  // The views load with the first of them.
  await screen.findByText('Words of Greeting', {}, { timeout: 20_000 })
  await screen.findByText('Live · read-only', {}, { timeout: 20_000 })
  const inner = { type: 'snippetEmbed', attrs: { snippetId: 'Greeting' } }
  stored.set(
    'Greeting',
    snippet('Greeting', {
      body: { kind: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'New words' }] }, inner], text: '' },
    }),
  )
  core.tell('snippets:changed', 'Greeting')
  await screen.findByText('New words')
  await screen.findByText('This snippet contains itself, so it cannot be shown here.')
  const letter = '<p>Dear</p><div data-snippet-embed="Greeting">Live snippet</div><div data-snippet-embed="gone"></div>'
  expect(withSnippetTexts(letter, document)).toBe('<p>Dear</p><p>New words</p><div data-snippet-embed="gone"></div>')
  stored.delete('Greeting')
  core.tell('snippets:changed', 'Greeting')
  await screen.findByText('This live snippet no longer exists.')
})

test('what was begun in a live piece is there again after one has left, until it is called off or saved', async () => {
  const show = () => render(<SnippetEmbedView snippetId="Greeting" />)
  const edit = async () => {
    await userEvent.click(await screen.findByRole('button', { name: 'Edit the saved snippet here' }, { timeout: 20_000 }))
    return screen.findByRole('textbox', { name: 'Snippet text' }, { timeout: 20_000 })
  }
  const write = (field: HTMLElement, text: string) =>
    act(() => void (field as HTMLElement & { editor: Editor }).editor.commands.insertContentAt(1, text))
  const first = show()
  write(await edit(), 'Dear ')
  first.unmount()
  const second = show()
  expect((await edit()).textContent).toBe('Dear Words of Greeting')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect((await edit()).textContent).toBe('Words of Greeting')
  write(await screen.findByRole('textbox', { name: 'Snippet text' }), 'My ')
  await userEvent.click(screen.getByRole('button', { name: 'Save to snippet' }))
  await waitFor(() => expect(stored.get('Greeting')?.body).toMatchObject({ text: 'My Words of Greeting' }))
  second.unmount()
  show()
  expect((await edit()).textContent).toBe('My Words of Greeting')
})

test.each<[SnippetBody, SnippetBody]>([
  [
    { kind: 'sheet', rows: [['a', '=B3']], origin: { r: 2, c: 0 }, merges: [{ r1: 0, c1: 0, r2: 0, c2: 1 }], colWidths: { 1: 90 } },
    { kind: 'sheet', rows: [['a', '=B3']], origin: { r: 2, c: 0 }, merges: [{ r1: 0, c1: 0, r2: 0, c2: 1 }], colWidths: { 1: 90 } },
  ],
  [
    { kind: 'sheet', rows: [['']] },
    { kind: 'sheet', rows: [] },
  ],
  [
    { kind: 'diagram', nodes: [{ id: 'a', x: 40, y: 60, label: 'A', shape: 'process', color: '#2563eb' }], edges: [] },
    { kind: 'diagram', nodes: [{ id: 'a', x: 0, y: 0, label: 'A', shape: 'process', color: '#2563eb' }], edges: [] },
  ],
  [
    { kind: 'slide', elements: [{ id: 's', type: 'shape', shape: 'rect', x: 0, y: 0, w: 200, h: 100, z: 7 }] },
    { kind: 'slide', elements: [{ id: 's', type: 'shape', shape: 'rect', x: 0, y: 0, w: 200, h: 100, z: 0 }] },
  ],
])('%j comes out of its editor as it went in', (body, expected) => {
  const session = sessionOf(body.kind)
  expect(session?.close(session.open(body, 'Name'), body).body).toEqual(expected)
})

test('words marked in an editor are kept with their looks, others as text', () => {
  const paragraph = {
    type: 'paragraph',
    content: [
      { type: 'text', text: 'The smith ' },
      { type: 'text', marks: [{ type: 'bold' }], text: 'Tiedemann' },
      { type: 'hardBreak' },
      { type: 'text', text: 'Kiln 4' },
    ],
  }
  const editor = new Editor({
    element: document.body.appendChild(document.createElement('div')),
    extensions: [StarterKit],
    content: { type: 'doc', content: [paragraph] },
  })
  editor.commands.selectAll()
  followSnippets()
  const kept = (text: string) => {
    snippetLibrary()?.keepText?.(text, editor.view.dom.querySelector('strong'))
    return useSnippetDialogs.getState().saving?.body
  }
  const text = 'The smith Tiedemann\nKiln 4'
  expect(kept(text)).toMatchObject({ kind: 'doc', content: [paragraph], text })
  expect(kept('Marked elsewhere')).toMatchObject({ content: [{ content: [{ text: 'Marked elsewhere' }] }] })
  editor.destroy()
})
