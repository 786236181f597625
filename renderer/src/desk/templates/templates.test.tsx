import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { collides } from '../../../../shared/placement/overlaps.ts'
import type { Rect } from '../../../../shared/placement/types.ts'
import { readEstimate } from '../../../../shared/plans/estimate.ts'
import type { Template } from '../../../../shared/records/desk.ts'
import type { Node, NodeDraft } from '../../../../shared/records/node.ts'
import type { CopiedWidgets, WidgetCopy, WidgetDraft } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { STARTER_TEMPLATES } from '../../lib/deskTemplates/starters.ts'
import { usePromptStore } from '../../lib/prompt/prompts.ts'
import { closeNodeDetails, type NodeDetailsRequest, openNodeDetails } from '../../lib/services/nodeDetails.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { endOfDayFromDateInput, toDateInputValue } from './dateInput.ts'
import { calibrateEstimate, measureEstimateAccuracy } from './estimates.ts'
import { widgetsFromLines } from './makeDesk.ts'
import { NodeDetailsDialog } from './NodeDetailsDialog.tsx'
import OpenNodeDetails from './OpenNodeDetails.tsx'

const own: Template = { id: 'mine', name: 'Interview', description: '', sourceTaskId: 'd', createdAt: 1, widgets: [] }
let core: FakeCore
let made: NodeDraft[]
let widgets: WidgetDraft[]
const copy = (taskId: string, copies: readonly WidgetCopy[]): CopiedWidgets => {
  widgets.push(...copies.map((one) => ({ taskId, ...one })))
  return { widgets: [], wires: [], made: { widgets: [], files: [], tables: [], documents: [] }, missing: [] }
}
let closed: number

beforeEach(() => {
  made = []
  widgets = []
  closed = 0
  core = answerCalls({
    nodes: {
      create: (draft: NodeDraft) => {
        made.push(draft)
        return { id: `made-${made.length}`, ...draft } as Node
      },
      update: () => null,
    },
    widgets: {
      copy,
    },
    templates: { list: () => [own] },
    trail: { record: () => null as never },
  })
  useUndoStore.getState().clear()
  useNodeStore.setState({
    nodes: [{ id: 'room', kind: 'folder', title: 'Studio', parentId: null, archived: false } as Node],
    activeTaskId: null,
  })
})
afterEach(cleanup)

function show(request: NodeDetailsRequest = { kind: 'task' }, openDeskId: string | null = null) {
  render(<NodeDetailsDialog request={request} openDeskId={openDeskId} onClose={() => closed++} />)
  return userEvent.setup()
}
const press = (user: ReturnType<typeof userEvent.setup>, name: RegExp) => user.click(screen.getByRole('button', { name }))

test('a template names the desk, fills it, and is one step to undo', async () => {
  const user = show({ kind: 'task', parentId: 'room' })
  await press(user, /Research/)
  await press(user, /Writing/)
  expect(screen.getByLabelText<HTMLInputElement>('Name').value).toBe('Research')
  await press(user, /Create desk/)
  await waitFor(() => expect(closed).toBe(1))
  expect(made).toMatchObject([{ kind: 'task', title: 'Research', parentId: 'room', estimateMinutes: null, dueDate: null }])
  expect(widgets).toEqual(STARTER_TEMPLATES[3]?.widgets.map((widget) => ({ taskId: 'made-1', ...widget })))
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'made-1' })
  expect(useUndoStore.getState().past).toHaveLength(1)
})

test('what was written for the desk is on it beside the template, on free ground', async () => {
  const user = show()
  await user.type(screen.getByLabelText('Put on it'), 'Keys{Enter}Boxes')
  await press(user, /Research/)
  await press(user, /Create desk/)
  await waitFor(() => expect(closed).toBe(1))
  expect(widgets.slice(-2).map(({ content }) => content)).toEqual(['Keys', 'Boxes'])
  const rects = widgets as Rect[]
  expect(rects.some((one, at) => rects.slice(at + 1).some((other) => collides(one, other, 0)))).toBe(false)
})

test('after a failure, trying again goes on with the same desk', async () => {
  const user = show()
  await user.type(screen.getByLabelText('Name'), 'Kiln')
  await user.type(screen.getByLabelText('Put on it'), 'one{Enter}two{Enter}three')
  core.answer({
    widgets: {
      copy: () => {
        throw new Error('disk full')
      },
    },
  })
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await press(user, /Create desk/)
  expect((await screen.findByRole('alert')).textContent).toMatch(/not everything/)
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  expect(closed).toBe(0)
  expect(document.activeElement?.textContent).toBe('Create desk')
  core.answer({ widgets: { copy } })
  await press(user, /Create desk/)
  await waitFor(() => expect(closed).toBe(1))
  expect(made).toHaveLength(1)
  expect(widgets.map(({ content }) => content)).toEqual(['one', 'two', 'three'])
})

test('a new room needs a name, and nothing is made without one', async () => {
  const user = show()
  await user.type(screen.getByLabelText('Name'), 'Kiln')
  await user.selectOptions(screen.getByLabelText('Where'), 'New room…')
  await press(user, /Create desk/)
  expect(screen.getByRole('alert').textContent).toMatch(/name/)
  expect(made).toEqual([])
  await user.type(screen.getByLabelText('Name of the new room'), ' Mill Lane ')
  await press(user, /Create desk/)
  await waitFor(() => expect(closed).toBe(1))
  expect(made).toMatchObject([
    { kind: 'folder', title: 'Mill Lane', parentId: null },
    { kind: 'task', title: 'Kiln', parentId: 'made-1' },
  ])
})

test('a press beside the dialog closes it, and the words are there the next time, until they are used or called off', async () => {
  const user = show()
  const name = () => screen.getByLabelText<HTMLInputElement>('Name')
  await user.type(name(), 'Moving house')
  await user.type(screen.getByLabelText('Put on it'), 'Keys')
  await user.selectOptions(screen.getByLabelText('Where'), 'New room…')
  await user.keyboard('Attic')
  await user.click(screen.getByTestId('node-details').parentElement as Element)
  expect(closed).toBe(1)
  cleanup()
  show()
  const kept = ['Name', 'Put on it', 'Name of the new room'].map((label) => screen.getByLabelText<HTMLInputElement>(label).value)
  expect(kept).toEqual(['Moving house', 'Keys', 'Attic'])
  expect(document.activeElement).toBe(name())
  for (const place of ['No room', 'New room…']) await user.selectOptions(screen.getByLabelText('Where'), place)
  await user.keyboard('Barn')
  expect(screen.getByLabelText<HTMLInputElement>('Name of the new room').value).toBe('Barn')
  await press(user, /Cancel/)
  cleanup()
  show()
  expect(name().value).toBe('')
})

test('what was changed about a desk is asked for, and waits while one is elsewhere, beside what was written there meanwhile', async () => {
  const edit = (fields: Partial<Node>) => {
    cleanup()
    return show({ node: { ...useNodeStore.getState().nodes[0], kind: 'task', ...fields } as Node })
  }
  const user = edit({ title: 'Kiln', description: 'Brick.' })
  await user.type(screen.getByLabelText('Name'), 's{Backspace}')
  await user.type(screen.getByLabelText('Description'), ' Sand.{Escape}')
  expect([closed, usePromptStore.getState().req?.title]).toEqual([0, 'Discard your changes?'])
  edit({ title: 'Large kiln', description: 'Brick. Clay.' })
  expect(screen.getByLabelText<HTMLInputElement>('Name').value).toBe('Large kiln')
  await press(user, /Save/)
  await waitFor(() =>
    expect(core.argsOf('nodes:update')).toEqual([['room', { description: 'Brick. Clay. Sand.' }, undefined, 'Brick. Clay.']]),
  )
})

test('a new desk that is asked for while another one is edited begins empty', async () => {
  render(<OpenNodeDetails />)
  act(() => openNodeDetails({ node: { id: 'kiln', kind: 'task', title: 'Kiln' } as Node }))
  await userEvent.type(screen.getByLabelText('Description'), 'Brick.')
  act(() => openNodeDetails({ kind: 'task' }))
  expect(screen.getAllByRole<HTMLInputElement>('textbox').map(({ value }) => value.trim())).not.toContain('Kiln')
  expect(screen.queryByDisplayValue('Brick.')).toBeNull()
  act(closeNodeDetails)
})

test('lines become stickies and browsers that cover each other nowhere', () => {
  const found = widgetsFromLines('HTTPS://www.example.org/a\n\n  Buy clay \nhttp://\nkiln.example/clay\nletter.docx')
  expect(found.map(({ kind, title, content, color }) => [kind, title, content, color])).toEqual([
    ['webview', 'example.org', 'HTTPS://www.example.org/a', null],
    ['sticky', '', 'Buy clay', '#fef08a'],
    ['sticky', '', 'http://', '#fef08a'],
    ['webview', 'kiln.example', 'https://kiln.example/clay', null],
    ['sticky', '', 'letter.docx', '#fef08a'],
  ])
  const overlaps = found.filter((one, at) => found.slice(at + 1).some((other) => collides(one as Rect, other as Rect, 0)))
  expect(overlaps).toEqual([])
})

test('estimates are read, and corrected by what finished desks took', () => {
  const typed = ['0', '-5', 'soon', '', '45', '45 min', '2h', '1h30', '3 days', '1 day', '2w', '2 days 4h']
  expect(typed.map((text) => readEstimate(text, 'm'))).toEqual([0, null, null, null, 45, 45, 120, 90, 1440, 480, 4800, null])
  const done = (estimateMinutes: number, minutes: number) =>
    ({ kind: 'task', status: 'done', startedAt: 1, completedAt: 1 + minutes * 60_000, estimateMinutes, extensionsMinutes: 0 }) as Node
  const accuracy = measureEstimateAccuracy([done(20, 30), done(60, 90), { ...done(5, 500), status: 'open' }])
  expect(accuracy).toEqual({ sampleCount: 2, avgEstimateMin: 40, avgActualMin: 60, medianActualMin: 90, ratio: 1.5 })
  expect(accuracy && [10, 0].map((minutes) => calibrateEstimate(accuracy, minutes))).toEqual([15, 1])
  expect(measureEstimateAccuracy([])).toBeNull()
})

test('a due day ends with its last local second, also on the days the clocks change', () => {
  for (const day of ['2026-03-07', '2026-03-29', '2026-10-25']) {
    const end = endOfDayFromDateInput(day) ?? 0
    expect(new Date(end).toTimeString()).toMatch(/^23:59:59/)
    expect(toDateInputValue(end)).toBe(day)
  }
  expect(['', '2026-00-01', 'soon'].map(endOfDayFromDateInput)).toEqual([null, null, null])
})

test('a name begun earlier is there again, and gives way to the next one', async () => {
  let user = show()
  await user.keyboard('Half a na')
  await user.selectOptions(screen.getByLabelText('Where'), 'Studio')
  cleanup()
  user = show()
  const name = screen.getByLabelText<HTMLInputElement>('Name')
  expect([name.value, screen.getByLabelText<HTMLSelectElement>('Where').value]).toEqual(['Half a na', 'room'])
  await user.keyboard('Attic')
  expect(name.value).toBe('Attic')
  await press(user, /Create desk/)
  await waitFor(() => expect(closed).toBe(1))
})

test('an edited desk sends what was changed, and leaves alone what another device may have written meanwhile', async () => {
  const node = { id: 'd', kind: 'task', title: 'Attic', description: 'Call first.', dueDate: new Date(2027, 0, 8, 15).getTime() } as Node
  const user = show({ node })
  await user.type(screen.getByLabelText('Name'), ' room')
  await press(user, /^Save/)
  await waitFor(() => expect(closed).toBe(1))
  expect(core.argsOf('nodes:update')).toEqual([['d', { title: 'Attic room' }]])
})
