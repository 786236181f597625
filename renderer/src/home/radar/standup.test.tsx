import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { StandupRequest, StandupResult } from '../../../../bridge/families/ai.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useOpenItemStore } from '../../lib/services/focusItem.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { StandupCard } from './StandupCard.tsx'
import { buildStandupDocNodes, renderStandupMarkdown } from './saveStandup.ts'

const counts = { completed: 0, created: 0, updated: 0, deleted: 0 }
const input = { narrative: ' ', completed: [{ title: null }], counts, scope: 'team', dateLabel: '12 Jun 2026' } as const

test('a standup as text and as a document', () => {
  expect(renderStandupMarkdown(input)).toBe('# Team standup — 12 Jun 2026\n\nNothing new since the last digest.')
  const full = { ...input, narrative: 'One.\n\n\nTwo.', completed: [{ title: 'Kiln' }], counts: { ...counts, completed: 1, deleted: 2 } }
  expect(renderStandupMarkdown(full)).toMatch(/Two\.\n\n## Completed since last time\n- Kiln\n\n_1 completed, 2 removed\._$/)
  expect(buildStandupDocNodes(full).content.map(({ type }) => type)).toEqual([
    ...['heading', 'paragraph', 'paragraph', 'heading', 'bulletList', 'paragraph'],
  ])
})

let core: FakeCore
const digest = ({ sinceCursor, scope }: StandupRequest): StandupResult => ({
  ...{ ok: true, narrative: `${scope} since ${sinceCursor}`, aiUsed: false, needsApiKey: true, hasContent: true, counts },
  completed: [{ objectId: 'kiln', title: 'Fire the kiln', kind: 'node', at: '' }],
  nextUp: [],
  fromCursor: sinceCursor,
  toCursor: sinceCursor + 10,
})
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 12, 9) })
  localStorage.clear()
  core = answerCalls({ ai: { standup: digest }, timeBlocks: { list: () => [] }, mail: { list: () => null as never } })
})
afterEach(() => {
  cleanup()
  useOrgStore.setState({ activeOrgId: 'personal' })
  vi.useRealTimers()
})
const press = (name: string) => act(async () => void fireEvent.click(screen.getByText(name)))

test('one digest a day, and the next day goes on where it ended', async () => {
  render(<StandupCard />)
  await screen.findByText('personal since -1')
  cleanup()
  render(<StandupCard />)
  await screen.findByText('personal since -1')
  cleanup()
  vi.setSystemTime(new Date(2026, 5, 13, 9))
  render(<StandupCard />)
  await screen.findByText('personal since 9')
  expect(core.argsOf('assistant:standup')).toHaveLength(2)
})

test('the team is told about the same time, and that is not kept', async () => {
  useOrgStore.setState({ activeOrgId: 'studio', orgs: [{ id: 'studio', name: 'Studio', personal: false }] })
  render(<StandupCard />)
  await screen.findByText('personal since -1')
  await press('Team')
  await screen.findByText('team since -1')
  cleanup()
  render(<StandupCard />)
  await screen.findByText('personal since -1')
})

test('what was finished since comes next no more; the rest has its new name, and a task of Focus opens as one', async () => {
  const next = (id: string) => ({ id, title: `Old ${id}`, kind: 'node' as const })
  core.answer({ ai: { standup: (request) => ({ ...digest(request), nextUp: ['tea', 'cups', 'kiln', 'gone'].map(next) }) } })
  const item = (id: string, workItemState: string) => ({ id, title: `New ${id}`, kind: 'work_item', workItemState }) as WorkItem
  useWorkItemStore.setState({ loaded: true, items: [item('tea', 'open'), item('cups', 'completed')] })
  useNodeStore.setState({ loaded: true, nodes: [{ id: 'kiln', title: 'New kiln', kind: 'task', status: 'open' } as Node] })
  render(<StandupCard />)
  const list = (await screen.findByText('Next up')).parentElement as HTMLElement
  expect([...list.querySelectorAll('button')].map(({ textContent }) => textContent)).toEqual(['New tea', 'New kiln'])
  await press('New tea')
  expect(useOpenItemStore.getState().itemId).toBe('tea')
  useWorkItemStore.setState({ loaded: false, items: [] })
  useNodeStore.setState({ loaded: false, nodes: [] })
})

test('a standup becomes a note on the chosen desk', async () => {
  core.answer({
    nodes: { list: () => [{ id: 'd', kind: 'task', title: 'Pottery' } as Node] },
    widgets: { listByTask: () => [], create: (draft) => draft as never },
  })
  render(<StandupCard />)
  await screen.findByText('personal since -1')
  await press('Save')
  await press('Add to a desk…')
  fireEvent.change(await screen.findByLabelText('Desk'), { target: { value: 'd' } })
  await press('Add')
  await screen.findByText('Added to “Pottery”.')
  expect(core.argsOf('widgets:create')).toMatchObject([
    [{ taskId: 'd', kind: 'markdown', title: 'Standup — 12 Jun 2026', content: expect.stringContaining('- Fire the kiln') }],
  ])
})
