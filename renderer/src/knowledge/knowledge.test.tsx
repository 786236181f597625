import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LocalAiStatus } from '../../../shared/ai/status.ts'
import type { WorkspaceAnswer } from '../../../shared/assistant/workspaceAnswer.ts'
import type { KnowledgeEntry } from '../../../shared/records/knowledge.ts'
import type { SearchHit } from '../../../shared/records/searchHit.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { placesOf } from './assemble/assemble.ts'
import KnowledgeBaseView from './base/KnowledgeBaseView.tsx'
import { noLocalModelExplanation } from './base/localModel.ts'
import { useKnowledgeStore } from './knowledgeStore.ts'
import SearchAskView from './search/SearchAskView.tsx'

let core: FakeCore
let entries: KnowledgeEntry[]
const entry = (id: string, fields: Partial<KnowledgeEntry> = {}): KnowledgeEntry => ({
  id,
  title: id,
  body: '',
  tags: [],
  pinned: false,
  createdAt: 0,
  updatedAt: 0,
  ...fields,
})
const hit = (id: string): SearchHit => ({ type: 'document', id, title: id, snippet: '', score: 1 })
beforeEach(() => {
  vi.useFakeTimers()
  entries = []
  core = answerCalls({
    search: { query: (text) => [hit(`${text} one`), hit(`${text} two`)] },
    knowledge: {
      list: () => entries,
      search: (text) => entries.filter(({ title }) => title.includes(text)),
      get: (id) => entries.find((one) => one.id === id) ?? null,
      reindex: () => ({ embedded: 0 }),
      create: (draft) => {
        const made = entry(`new ${entries.length}`, { ...draft, updatedAt: 9 })
        entries = [...entries, made]
        return made
      },
      update(id, patch) {
        entries = entries.map((one) => (one.id === id ? { ...one, ...patch, updatedAt: one.updatedAt + 1 } : one))
        return entries.find((one) => one.id === id) ?? null
      },
      delete(id) {
        entries = entries.filter((one) => one.id !== id)
        return true
      },
    },
    memory: { list: () => [] },
    trail: { record: () => true },
  })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  useKnowledgeStore.setState({ entries: [], loaded: false })
  useUndoStore.getState().clear()
})
const later = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const view = () => useViewStore.getState().view
const type = (name: string, text: string) => fireEvent.change(screen.getByLabelText(name), { target: { value: text } })
const press = (name: string, init: KeyboardEventInit) => fireEvent.keyDown(screen.getByLabelText(name), init)
const BOX = 'Search your workspace'

test('one search answers a burst of letters, and Enter opens what these letters find', async () => {
  render(<SearchAskView />)
  type(BOX, 'k')
  await later(500)
  expect(core.argsOf('search:query')).toEqual([])
  for (const text of ['ki', 'kil', ' kiln ']) type(BOX, text)
  press(BOX, { key: 'Enter', isComposing: true })
  await later(300)
  expect(core.argsOf('search:query')).toEqual([['kiln']])
  press(BOX, { key: 'ArrowDown' })
  press(BOX, { key: 'ArrowDown' })
  press(BOX, { key: 'Enter' })
  expect(view()).toEqual({ kind: 'document', documentId: 'kiln two' })
  type(BOX, 'rent')
  press(BOX, { key: 'Enter' })
  expect(view()).toMatchObject({ documentId: 'kiln two' })
  await later(300)
  expect(view()).toMatchObject({ documentId: 'rent one' })

  core.answer({ search: { query: () => Promise.reject(new Error('no')) } })
  type(BOX, 'lease')
  await later(300)
  expect(screen.getByText('Search failed. Try again.')).toBeTruthy()
})

test('an answer that comes too late is not shown, and one in time leads to its sources', async () => {
  const answers: ((answer: WorkspaceAnswer) => void)[] = []
  core.answer({ workspace: { ask: () => new Promise<WorkspaceAnswer>((done) => answers.push(done)) } })
  const sources = ['a', 'b'].map((docId) => ({ docId, title: `Letter ${docId}`, docType: 'doc', snippet: '', cited: docId === 'b' }))
  const answer = (text: string): WorkspaceAnswer => ({ ok: true, answer: text, citedDocIds: ['b'], sources })
  render(<SearchAskView />)
  type(BOX, 'When do we open?')
  press(BOX, { key: 'Enter', ctrlKey: true })
  press(BOX, { key: 'Enter', metaKey: true })
  expect(answers).toHaveLength(1)
  type(BOX, 'When do they open?')
  answers[0]?.(answer('In June'))
  await later()
  expect(screen.queryByTestId('workspace-answer')).toBeNull()

  fireEvent.click(screen.getByRole('button', { name: 'Ask' }))
  answers[1]?.(answer('In May [1]'))
  await later()
  expect(screen.getByTestId('workspace-answer').textContent).toContain('In May')
  expect(screen.queryByText('Letter a')).toBeNull()
  fireEvent.click(screen.getByText('Letter b'))
  expect(view()).toEqual({ kind: 'document', documentId: 'b' })

  core.answer({ workspace: { ask: () => ({ ok: false, error: 'x', needsApiKey: true, sources: [] }) } })
  press(BOX, { key: 'Enter', ctrlKey: true })
  await later()
  expect(screen.getByText(/^Add an AI key in Settings/)).toBeTruthy()
})

test('an answer is still there after a look at its source, and so is a question that was left unanswered', async () => {
  const answers: ((answer: WorkspaceAnswer) => void)[] = []
  core.answer({ workspace: { askStream: () => new Promise<WorkspaceAnswer>((done) => answers.push(done)) } })
  const ask = (question: string) => {
    type('Question', question)
    fireEvent.click(screen.getByRole('button', { name: 'Ask' }))
  }
  const { unmount } = render(<KnowledgeBaseView />)
  ask('What does the quay cost?')
  await later()
  answers[0]?.({ ok: true, answer: '18.7 million', citedDocIds: [], sources: [] })
  await later()
  ask('Who pays?')
  await later()
  unmount()
  render(<KnowledgeBaseView />)
  expect([screen.getByText('18.7 million'), screen.getByDisplayValue('Who pays?')]).toHaveLength(2)
  // Left in the middle of its answer.
  fireEvent.click(screen.getByRole('button', { name: 'Ask' }))
  await later()
  const requestId = core.argsOf('workspace:askStream').at(-1)?.[2]
  act(() => core.tell(`workspace:askStream:${requestId}`, { type: 'delta', payload: 'The harbour and' }))
  cleanup()
  render(<KnowledgeBaseView />)
  const shown = [screen.getByText('The harbour and'), screen.getByText(/^This answer was cut off/), screen.getByDisplayValue('Who pays?')]
  expect(shown).toHaveLength(3)
  fireEvent.click(screen.getByRole('button', { name: 'Start anew' }))
  expect(screen.queryByText('18.7 million')).toBeNull()
})

test('an entry is written, tagged, deleted and brought back', async () => {
  render(<KnowledgeBaseView />)
  await later()
  expect(screen.getByText(/^No knowledge yet/)).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'New' }))
  await later()
  type('Entry title', 'Who fixes the kiln')
  type('Entry text', 'Jonas')
  // The second before the first is saved.
  type('Add tag', 'kiln')
  press('Add tag', { key: 'Enter' })
  type('Add tag', 'people,kiln')
  press('Add tag', { key: 'Enter' })
  await later()
  fireEvent.click(screen.getByRole('button', { name: 'Remove the tag kiln' }))
  await later()
  expect(entries[0]?.tags).toEqual(['people'])
  await act(() => useUndoStore.getState().undo())
  // Deleting takes the last words along, and so does bringing it back.
  fireEvent.click(screen.getByRole('button', { name: 'Delete entry' }))
  await later()
  expect([entries, screen.queryByTestId('knowledge-editor')]).toEqual([[], null])
  await act(() => useUndoStore.getState().undo())
  expect(entries).toMatchObject([{ title: 'Who fixes the kiln', body: 'Jonas', tags: ['kiln', 'people'] }])
  expect(core.argsOf('knowledge:create').at(-1)).toMatchObject([{ id: core.argsOf('knowledge:delete')[0]?.[0] }])
})

test('what was typed is kept on the way to another entry; a mirror is only read', async () => {
  entries = [entry('a', { updatedAt: 3 }), entry('b', { updatedAt: 2, source: { kind: 'document', id: 'letter' } })]
  useViewStore.getState().goKnowledge('a')
  render(<KnowledgeBaseView />)
  await later()
  type('Entry text', 'written')
  type('Add tag', 'kiln')
  act(() => useViewStore.getState().goKnowledge('b'))
  await later()
  expect(entries.map(({ body, tags }) => [body, tags])).toEqual([
    ['written', ['kiln']],
    ['', []],
  ])
  expect(screen.getByLabelText('Entry text')).toHaveProperty('readOnly', true)
  expect(screen.queryByRole('button', { name: 'Delete entry' })).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'Open the document' }))
  expect(view()).toEqual({ kind: 'document', documentId: 'letter' })
})

test('what an outside program writes into an open entry stays beside what is typed there', async () => {
  entries = [entry('a', { body: 'Kant\nHume\n' })]
  useViewStore.getState().goKnowledge('a')
  render(<KnowledgeBaseView />)
  await later()
  type('Entry text', 'Kant\nHume\nMill')
  entries = [entry('a', { title: 'Books', body: 'Read: Kant\nHume\n' })]
  await act(() => useKnowledgeStore.getState().load())
  await later(600)
  expect(entries).toMatchObject([{ title: 'Books', body: 'Read: Kant\nHume\nMill' }])
  type('Entry text', 'Mill')
  await later(600)
  expect(entries).toMatchObject([{ title: 'Books', body: 'Mill' }])
})

test('opening the knowledge brings in what the workspace has by now, and an entry made meanwhile stays', async () => {
  let isRead = () => {}
  const letter = entry('Thesis', { source: { kind: 'document', id: 'letter' } })
  core.answer({
    brain: {
      ingestWorkspace: () => {
        entries = [...entries, letter]
        return { desks: 0, documents: 1, widgets: 0, files: 0, created: 1, updated: 0, removed: 0 }
      },
    },
  })
  useViewStore.getState().goKnowledge()
  vi.setSystemTime(Date.now() + 3_600_000)
  render(<KnowledgeBaseView />)
  await later()
  expect(useKnowledgeStore.getState().entries.map(({ title }) => title)).toEqual(['Thesis'])

  const before = entries
  core.answer({ knowledge: { list: () => new Promise((done) => (isRead = () => done(before))) } })
  const reading = useKnowledgeStore.getState().load()
  fireEvent.click(screen.getByRole('button', { name: 'New' }))
  await later()
  isRead()
  await act(() => reading)
  expect(screen.getByLabelText('Entry title')).toHaveProperty('value', 'New entry')
})

test('gathered widgets stand in rows of three, and a large one covers no other', () => {
  const places = (...sizes: [number, number][]) =>
    placesOf(sizes.map(([width, height]) => ({ id: '', width, height }))).map(({ x, y }) => [x, y])
  expect(places([200, 200], [300, 300], [360, 100], [200, 200])).toEqual([
    [40, 40],
    [420, 40],
    [800, 40],
    [40, 360],
  ])
  expect(places([740, 200], [200, 520], [200, 200], [200, 200])).toEqual([
    [40, 40],
    [800, 40],
    [1180, 40],
    [40, 580],
  ])
})

test('a text that could not be saved is sent again on the way out', async () => {
  let isBusy = true
  const sent: unknown[] = []
  entries = [entry('a')]
  core.answer({
    knowledge: {
      update(id, patch) {
        if (isBusy) throw new Error('busy')
        sent.push(patch)
        return entry(id, patch)
      },
    },
  })
  useViewStore.getState().goKnowledge('a')
  render(<KnowledgeBaseView />)
  await later()
  type('Entry text', 'written')
  fireEvent.blur(screen.getByLabelText('Entry text'))
  await later()
  isBusy = false
  cleanup()
  await later()
  expect(sent).toEqual([{ body: 'written' }])
})

test.each([
  [null, 'is not downloaded yet. Download it in Settings › AI › Local on this device, then try again.'],
  [{ installed: false }, 'Local on this device (a one-time 2.5 GB download), then try again.'],
  [{ installed: true }, 'could not run just now'],
  [{ id: 'other' }, 'this computer has 4 GB of memory'],
])('without a model that runs, %o says %s', (tier, said) => {
  const tiers = [{ id: 'small', sizeBytes: 2.5e9, ...tier }]
  const status = tier && ({ activeTier: 'small', ramGB: 4, tiers } as unknown as LocalAiStatus)
  expect(noLocalModelExplanation(status)).toContain(said)
})
