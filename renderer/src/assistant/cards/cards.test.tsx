import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AppliedProposal, ChatProposal } from '../../../../shared/assistant/types.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { usePromptStore } from '../../lib/prompt/prompts.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { askedNow } from '../apply/onDesk.ts'
import { noteArrivals, resolveAutonomyLevel, useAutonomyStore } from './autonomy.ts'
import { ProposalCardList } from './ProposalCardList.tsx'

const column = { id: 'c', type: 'text-short', label: 'What', config: {} } as const
const stored = { id: 'T', taskId: 'd', title: 'Open', schema: { columns: [column] }, createdAt: 1, updatedAt: 1 }
const row: ChatProposal = { id: 'r', kind: 'add-table-row', tableId: '$t', cells: { what: 'Kiln' }, reason: 'Why' }
const table: ChatProposal = { id: 't', kind: 'create-table', title: 'Open', columns: [{ label: 'What', type: 'text-short' }] }

let core: FakeCore
beforeEach(() => {
  core = answerCalls({
    tables: { create: () => stored, get: () => stored, listRows: () => [], change: () => {} },
    widgets: { create: (draft) => ({ ...draft, id: `w-${draft.kind}`, archived: false }) as never, get: () => null, delete: () => true },
    widgetFiles: { get: () => null },
    snapshots: { create: () => null as never },
    trail: { record: () => true },
    localAi: { getEngine: () => null as never },
  })
  useNodeStore.setState({ nodes: [{ id: 'd', kind: 'task', title: 'Studio', archived: false } as never] })
  useWidgetStore.setState({ deskId: 'd', widgets: [] })
  useTableStore.setState({ tables: {}, rows: {} })
  useUndoStore.getState().clear()
  useAutonomyStore.setState({ systemChoice: null })
})
afterEach(cleanup)

function Host({ proposals, desk = 'd' }: { proposals: readonly ChatProposal[]; desk?: string | null }) {
  const [applied, setApplied] = useState<Record<string, AppliedProposal>>({})
  const [gone, setGone] = useState<readonly string[]>([])
  return (
    <ProposalCardList
      proposals={proposals.filter(({ id }) => !gone.includes(id))}
      activeTaskId={desk}
      appliedProposals={applied}
      onApplied={(id, record) => setApplied((before) => ({ ...before, [id]: record }))}
      onUnapplied={(id) => setApplied(({ [id]: _, ...rest }) => rest)}
      onConsume={(id) => setGone([...gone, id])}
    />
  )
}
const cards = () => screen.queryAllByTestId('proposal-card')
const press = async (name: string, at = 0) => {
  const within_ = cards()[at]
  const button = within_ && within(within_).queryByRole('button', { name })
  await act(async () => {
    fireEvent.click(button ?? screen.getByRole('button', { name }))
    await new Promise((done) => setTimeout(done, 30))
  })
}
const done = () => screen.queryAllByTestId('proposal-done').map((card) => card.querySelector('small')?.textContent)

test('a row brings its table along, once, and both are one step to undo', async () => {
  render(<Host proposals={[row, table]} />)
  await press('Add')
  expect(done()).toEqual(['Added row to "Open"', 'Added table "Open" (1 column)'])
  expect(core.argsOf('tables:create')).toHaveLength(1)
  expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Add row Kiln'])
  // What was taken back is no longer done, and can be applied again.
  await act(async () => useUndoStore.getState().undo())
  expect([cards().length, done().length]).toEqual([2, 0])
})

test('what an answer makes for its new desk goes there, and brings the desk along', async () => {
  core.answer({
    nodes: { create: (draft) => ({ ...draft, id: 'N', archived: false }) as never },
    widgets: { listByTask: () => [] },
  })
  const desk: ChatProposal = { id: 'norway', kind: 'create-task', title: 'Norway' }
  const list: ChatProposal = { id: 'l', kind: 'create-todo-list', title: 'Pack', items: ['Boots'] }
  const here: ChatProposal = { ...list, id: 'h', deskId: 'd' }
  render(<Host proposals={[desk, list, { ...list, id: 'n', deskId: '$norway' }, here]} />)
  await press('Add', 1)
  expect(done()).toHaveLength(2)
  await press('Apply all 2', 5)
  expect(core.argsOf('widgets:create').map(([draft]) => (draft as { taskId: string }).taskId)).toEqual(['N', 'N', 'd'])
  expect(core.argsOf('nodes:create')).toHaveLength(1)
})

test('without a desk it asks for one, and applies nothing until then', async () => {
  render(<Host proposals={[table, row]} desk={null} />)
  await press('Apply all 2', 5)
  expect(screen.getByText('Where should Open go?')).toBeTruthy()
  expect(core.argsOf('tables:create')).toHaveLength(0)
  await press('Cancel', 5)
  expect(cards()).toHaveLength(2)
})

test('all are applied once the one without a desk has a place, though the cards go with their screen', async () => {
  core.answer({ knowledge: { create: (draft) => ({ ...draft, id: 'K' }) as never } })
  useWidgetStore.setState({ layoutHydratedFor: 'd' })
  const entry: ChatProposal = { id: 'k', kind: 'create-knowledge-entry', title: 'Kiln', body: 'Fires at 1,240 °C', tags: [] }
  const { unmount } = render(<Host proposals={[entry, table]} desk={null} />)
  await press('Apply all 2', 5)
  fireEvent.click(screen.getByRole('button', { name: 'Studio' }))
  unmount()
  await expect.poll(() => useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Apply 2 AI changes'])
  expect([core.argsOf('knowledge:create').length, core.argsOf('tables:create').length]).toEqual([1, 1])
})

test('what was meant for a desk that nobody makes does not land on the open one', async () => {
  render(<Host proposals={[{ ...table, deskId: '$gone' }]} />)
  await press('Add')
  expect(screen.getByText('Where should Open go?')).toBeTruthy()
  expect(core.argsOf('tables:create')).toHaveLength(0)
})

test('removing in a batch is confirmed with what it will do', async () => {
  const remove = (id: string, scope: 'desk' | 'everywhere'): ChatProposal => ({ id, kind: 'delete-widget', widgetId: id, label: id, scope })
  render(<Host proposals={[remove('a', 'desk'), remove('b', 'everywhere')]} />)
  await press('Apply all 2', 5)
  expect(usePromptStore.getState().req).toMatchObject({
    title: 'Delete 1 work widget everywhere?',
    label:
      'This batch applies 2 changes: it will remove 1 work widget from this desk (they stay in Files) and delete 1 work widget everywhere (to Trash, with every copy on every desk). You can undo it afterwards.',
  })
  await act(async () => usePromptStore.getState().settle(null))
  expect(core.argsOf('widgets:get')).toHaveLength(0)
  expect(done()).toEqual([])
})

test('what arrives before the eyes of a trusting user is applied by itself, an old card is not', async () => {
  useAutonomyStore.setState({ systemChoice: 'auto' })
  const fresh: ChatProposal = { ...table, id: 'fresh' }
  noteArrivals([fresh], askedNow())
  await act(async () => {
    render(<Host proposals={[{ ...table, id: 'old' }, fresh]} />)
    await new Promise((ended) => setTimeout(ended, 30))
  })
  expect([cards().length, done().length]).toEqual([1, 1])
  const settings = { assistantChoices: { a: 'auto' }, systemChoice: 'ask', orgDefault: null, orgCeiling: 'suggest' } as const
  expect(resolveAutonomyLevel(settings, 'a')).toEqual({ level: 'suggest', source: 'assistant', cappedByOrg: true })
})

test('by itself nothing takes the place of words that were written while the answer was on its way; a press does', async () => {
  useAutonomyStore.setState({ systemChoice: 'auto' })
  const note = { id: 'n', kind: 'note', taskId: 'd', title: '', content: 'Call Ann', archived: false }
  core.answer({ widgets: { update: (_id: string, patch: object) => ({ ...note, ...patch }) as never, get: () => null } })
  const desk = { id: 'd', kind: 'task', title: 'Studio', description: '', archived: false }
  useWidgetStore.setState({ widgets: [note as never] })
  useNodeStore.setState({ nodes: [desk as never] })
  const asked = askedNow()
  useWidgetStore.setState({ widgets: [{ ...note, content: 'Call Ann, and Mum' } as never] })
  useNodeStore.setState({ nodes: [{ ...desk, description: 'Mine' } as never] })
  const content = () => useWidgetStore.getState().widgets[0]?.content
  const shorter: ChatProposal = { id: 's', kind: 'update-widget', widgetId: 'n', label: 'Calls', content: 'Ann' }
  const notes: ChatProposal = { id: 'u', kind: 'update-task', taskId: 'd', label: 'Studio', notes: 'Theirs' }
  noteArrivals([notes, shorter], asked)
  await act(async () => {
    render(<Host proposals={[shorter, notes]} />)
    await new Promise((ended) => setTimeout(ended, 30))
  })
  expect([content(), cards().length, screen.queryByText(/Applied without asking/)]).toEqual(['Call Ann, and Mum', 2, null])
  expect(useNodeStore.getState().nodes[0]?.description).toBe('Mine')
  screen.getByText(/has changed since you asked/)
  await press('Apply')
  expect([content(), done().length]).toEqual(['Ann', 1])
})

test('by itself no cell is written over that was filled meanwhile, and the others are', async () => {
  useAutonomyStore.setState({ systemChoice: 'auto' })
  const rowOf = (cells: object) => ({ id: 'row', tableId: 'T', cells, sortOrder: 0, createdAt: 1, updatedAt: 1 }) as never
  const both = { ...stored, schema: { columns: [column, { ...column, id: 'w', label: 'Who' }] } }
  useTableStore.setState({ tables: { T: both }, rows: { T: [rowOf({ c: 'Kiln' })] } })
  const asked = askedNow()
  useTableStore.setState({ rows: { T: [rowOf({ c: 'Kiln, used' })] } })
  const fill = (id: string, cells: Record<string, string>): ChatProposal => ({ id, kind: 'set-cell', tableId: 'T', rowId: 'row', cells })
  const proposals = [fill('a', { Who: 'Ann' }), fill('b', { What: 'Oven' }), fill('c', { Who: 'Ben' })]
  noteArrivals(proposals, asked)
  await act(async () => {
    render(<Host proposals={proposals} />)
    await new Promise((ended) => setTimeout(ended, 60))
  })
  expect([useTableStore.getState().rows.T?.[0]?.cells, cards().length]).toEqual([{ c: 'Kiln, used', w: 'Ben' }, 1])
  await press('Apply')
  expect(useTableStore.getState().rows.T?.[0]?.cells).toEqual({ c: 'Oven', w: 'Ben' })

  // Nor in a table that was opened only after the question.
  cleanup()
  let changed = [rowOf({ c: 'Kiln, mine' })]
  core.answer({ tables: { get: () => both, listRows: () => [rowOf({ c: 'Kiln, mine' })], rowsSince: () => ({ changed }) as never } })
  const applied = async (proposal: ChatProposal) => {
    useTableStore.setState({ tables: {}, rows: {} })
    noteArrivals([proposal], askedNow())
    await act(async () => {
      render(<Host proposals={[proposal]} />)
      await new Promise((ended) => setTimeout(ended, 60))
    })
    return useTableStore.getState().rows.T?.[0]?.cells.c
  }
  const before = await applied(fill('d', { What: 'Oven' }))
  changed = []
  expect([before, await applied(fill('e', { What: 'Oven' }))]).toEqual(['Kiln, mine', 'Oven'])
})
