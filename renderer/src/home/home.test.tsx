import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LocalAiStatus } from '../../../shared/ai/status.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { provideAssistant } from '../lib/services/assistant.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { Greeting } from './grid/Greeting.tsx'
import HomeScreen from './HomeScreen.tsx'
import { localRows, mentionQuery } from './start/pickerRows.ts'
import { StartBox } from './start/StartBox.tsx'

const node = (id: string, fields: Partial<Node> = {}) =>
  ({ id, kind: 'task', title: id, parentId: null, archived: false, updatedAt: 0, status: 'open', ...fields }) as Node
let core: FakeCore
const captured: unknown[] = []
const onCapture = (event: Event) => captured.push((event as CustomEvent).detail?.captureText)

beforeEach(() => {
  core = answerCalls({
    search: { query: () => [] },
    trail: { recent: () => [], record: () => true },
    documents: { list: () => [] },
    nodes: { list: () => [] },
    localAi: { getStatus: () => ({ effectiveRoutes: {}, cloudProviders: { anthropic: false, openai: false } }) as LocalAiStatus },
  })
  localStorage.clear()
  useNodeStore.setState({ nodes: [], loaded: true })
  useWorkItemStore.setState({ items: [], loaded: true })
  captured.length = 0
  addEventListener('zv:command-new-work-item', onCapture)
})
afterEach(() => {
  cleanup()
  provideAssistant(null)
  removeEventListener('zv:command-new-work-item', onCapture)
  vi.restoreAllMocks()
})

test('a new user finds one next step, and the cards come with the first desk', async () => {
  render(<HomeScreen />)
  await screen.findByText('Make your first desk')
  useNodeStore.setState({ nodes: [node('Studio')] })
  await screen.findByTestId('home-grid')
  expect(screen.queryByText('Make your first desk')).toBeNull()
})

test('what is due today and snoozed is not told as nothing', () => {
  const item = { id: 'w', kind: 'work_item', title: 'Call the electrician', workItemState: 'open', dueAt: new Date().toISOString() }
  useNodeStore.setState({ nodes: [node('Studio')] })
  useWorkItemStore.setState({ items: [{ ...item, snoozeUntil: Date.now() + 600_000 } as WorkItem] })
  render(<Greeting isNew={false} />)
  screen.getByText(/What is due today is snoozed/)
})

test('the start box goes to a desk, captures a task, and keeps what nobody can answer', async () => {
  useNodeStore.setState({ nodes: [node('d1', { title: 'Electrician' }), node('d2', { title: 'Garden' })] })
  render(<StartBox />)
  const box = screen.getByRole('combobox') as HTMLInputElement
  await userEvent.type(box, '@gar{Enter}')
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'd2' })
  expect(box.value).toBe('')

  await userEvent.type(box, '@focus call the electrician{Enter}')
  expect(captured).toEqual(['call the electrician'])
  await userEvent.type(box, '@foc{Tab}buy clay{Enter}')
  expect(captured).toEqual(['call the electrician', 'buy clay'])

  await userEvent.type(box, 'ideas for the garden{Enter}')
  await screen.findByText(/as soon as it has an AI key/)
  expect(box.value).toBe('ideas for the garden')
  await userEvent.click(screen.getByText('Add to Focus'))
  expect(captured.at(-1)).toBe('ideas for the garden')

  const asked: string[] = []
  provideAssistant({ ask: () => {}, transform: () => {}, begin: (text) => !!asked.push(text) })
  await userEvent.type(box, 'ideas for the garden{Enter}')
  expect([asked, box.value]).toEqual([['ideas for the garden'], ''])
  await userEvent.type(box, 'go to electrician{Enter}')
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'd1' })
})

test.each<[string, string | null]>([
  ['@stu', 'stu'],
  ['see @', ''],
  ['mail@stu', null],
  ['@focus', 'focus'],
  ['@focus call Dana', null],
])('"%s" asks for %j', (text, query) => expect(mentionQuery(text)).toBe(query))

test('the picker holds eight rows, and only titles that contain what is typed', () => {
  const nodes = Array.from({ length: 20 }, (_, index) => node(`Desk ${index}`))
  expect(localRows('', nodes)).toHaveLength(8)
  expect(localRows('desk 1', nodes)[0]?.title).toBe('Desk 1')
  expect(localRows('electrician tomorrow', [node('Electrician')])).toEqual([])
  expect(localRows('foc', nodes)[0]?.key).toBe('capture:attention')
})

test('the interview needs no AI, keeps what was set up, and can be taken back', async () => {
  const box = { key: 'mine', widget: 'shortcuts', size: 'sm', config: { targets: [{ kind: 'url', url: 'https://example.org/' }] } }
  localStorage.setItem('ombrix.home.home', JSON.stringify({ widgets: [box] }))
  useNodeStore.setState({ nodes: [node('Studio')] })
  render(<HomeScreen />)
  await userEvent.click(screen.getByText('Arrange'))
  await userEvent.click(screen.getByText('Set up for me'))
  await userEvent.click(screen.getByText('Many small tasks'))
  await userEvent.click(screen.getByText('Next'))
  for (let step = 0; step < 3; step++) await userEvent.click(screen.getByText('Skip'))
  await userEvent.click(screen.getByText('Use this home'))
  const stored = () => JSON.parse(localStorage.getItem('ombrix.home.home') ?? '').widgets as (typeof box)[]
  await waitFor(() => expect(stored().length).toBeGreaterThan(4))
  expect(stored().at(-1)).toEqual(box)
  expect(stored().map(({ widget }) => widget)).toContain('one-thing')
  expect(core.asked.filter(({ channel }) => channel.startsWith('ai'))).toEqual([])
})
