import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useEffect, useLayoutEffect } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { closeCommandPalette, offerEditorCommands, useCommandPalette } from '../../lib/services/commandPalette.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { defineScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { CommandPalette } from './CommandPalette.tsx'
import { openPaletteByKey } from './openPalette.early.ts'

for (const name of ['document', 'desks', 'messages', 'meetings'] as const) defineScreen(name, async () => ({ default: () => null }))
defineScreen('mail', async () => ({ default: () => null }))
defineScreen('calendar', async () => ({ default: () => null }))
defineScreen('vault', async () => ({ default: () => null }))
const node = (id: string, title: string, fields: Partial<Node> = {}) =>
  ({ id, kind: 'task', title, parentId: null, archived: false, status: 'open', updatedAt: 0, ...fields }) as Node
const hit = (fields: Partial<SearchHit>): SearchHit => ({ type: 'task', id: 'x', title: 'x', snippet: '', score: 1, ...fields })

let core: FakeCore
let stop = () => {}
beforeEach(() => {
  vi.useFakeTimers()
  core = answerCalls({
    search: { query: () => [] },
    widgets: { countsByTask: () => ({}) },
    trail: { record: () => true },
    files: { openExternal: () => ({ ok: true }) },
  })
  stop = openPaletteByKey()
  render(<CommandPalette onOpenBodyDouble={null} onOpenSmartStack={null} canSmartStack={false} />)
})
afterEach(() => {
  stop()
  act(closeCommandPalette)
  cleanup()
  vi.useRealTimers()
  useNodeStore.setState({ nodes: [], activeTaskId: null })
})
const press = (init: KeyboardEventInit) => fireEvent.keyDown(document.body, init)
const field = () => screen.getByRole('combobox')
const type = (text: string) => fireEvent.change(field(), { target: { value: text } })
const later = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const rows = () => screen.queryAllByRole('option')
const chosen = () => rows().findIndex((row) => row.getAttribute('aria-selected') === 'true')

/** The first time the field is begun a while before it is shown. */
function Late() {
  useLayoutEffect(() => void press({ key: 's' }), [])
  return null
}

/** Its field has the keyboard by then, but what was typed before has not run yet. */
function Between() {
  useEffect(() => void document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'y', bubbles: true, cancelable: true })), [])
  return null
}

test('what is typed before its field is there stands in it, and adds nothing to the desk', () => {
  cleanup()
  const heard = vi.fn()
  addEventListener('keydown', heard)
  press({ key: 'k', ctrlKey: true })
  heard.mockClear()
  for (const key of ['n', 'o', 'x', 'Backspace', 't', 'e']) press({ key })
  render(
    <>
      <CommandPalette onOpenBodyDouble={null} onOpenSmartStack={null} canSmartStack={false} />
      <Late />
    </>,
  )
  removeEventListener('keydown', heard)
  expect(heard).not.toHaveBeenCalled()
  expect(field()).toHaveProperty('value', 'notes')
})

test('"Enter" before its field is there runs what was typed, and later keys are for what that opens', () => {
  cleanup()
  press({ key: 'k', ctrlKey: true })
  for (const key of [...'vault', 'Enter']) press({ key })
  const heard: string[] = []
  const hear = ({ key }: KeyboardEvent) => heard.push(key)
  addEventListener('keydown', hear)
  press({ key: 'x' })
  expect(heard).toEqual([])
  render(
    <>
      <CommandPalette onOpenBodyDouble={null} onOpenSmartStack={null} canSmartStack={false} />
      <Between />
    </>,
  )
  removeEventListener('keydown', hear)
  expect(useCommandPalette.getState().open).toBe(false)
  expect([useViewStore.getState().view, heard]).toMatchObject([{ kind: 'vault' }, ['x', 'y']])
})

test.each<[KeyboardEventInit, boolean]>([
  [{ key: 'k', ctrlKey: true }, true],
  [{ key: 'k', metaKey: true }, true],
  [{ key: 'K', metaKey: true, shiftKey: true }, false],
  [{ key: 'k', ctrlKey: true, altKey: true }, false],
  [{ key: 'k' }, false],
])('the keys %o open it: %s', (init, opens) => {
  press(init)
  expect(useCommandPalette.getState().open).toBe(opens)
  press(init)
  expect(useCommandPalette.getState().open).toBe(false)
})

test.each([
  ['opens from a field that keeps its keys from what it stands in', 'group', true],
  ['does not open over a dialog that keeps its keys', 'dialog', false],
])('the palette %s', (_, role, opens) => {
  cleanup()
  const keep = (event: { stopPropagation: () => void }) => event.stopPropagation()
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: as editors and dialogs do
    <div role={role} onKeyDown={keep}>
      <input aria-label="Cell" />
    </div>,
  )
  fireEvent.keyDown(screen.getByLabelText('Cell'), { key: 'k', ctrlKey: true })
  expect(useCommandPalette.getState().open).toBe(opens)
})

test('a desk is found by its name and opened, and the choice follows the list', async () => {
  useNodeStore.setState({ nodes: [node('a', 'Café opening'), node('b', 'Opening budget'), node('c', 'Old café', { archived: true })] })
  press({ key: 'k', ctrlKey: true })
  fireEvent.keyDown(field(), { key: 'ArrowUp' })
  expect(chosen()).toBe(0)
  for (let k = 0; k < 99; k++) fireEvent.keyDown(field(), { key: 'ArrowDown' })
  expect(chosen()).toBe(rows().length - 1)
  type('cafe')
  expect(rows().map((row) => row.textContent)).toEqual([expect.stringContaining('Café opening')])
  expect(chosen()).toBe(0)
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'a' })
  expect(useNodeStore.getState().activeTaskId).toBe('a')
  expect(screen.queryByRole('dialog')).toBeNull()

  press({ key: 'k', ctrlKey: true })
  type('  zzz ')
  expect(screen.getByText(/Nothing matches/).textContent).toContain('"  zzz "')
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(screen.getByRole('status').textContent).toBe('0 results')
})

test('whoever goes elsewhere from a dialog leaves it, and a command that stays lets it be', async () => {
  useNodeStore.setState({ nodes: [node('a', 'Café opening')] })
  const leave = vi.fn()
  render(<ModalDialog onClose={leave}>Add files</ModalDialog>)
  const run = vi.fn()
  const end = offerEditorCommands('Desk', [{ id: 'grid', label: 'Show the grid', hint: '', icon: 'grid_on', run }])
  for (const [words, times] of [
    ['show the grid', 0],
    ['cafe', 1],
  ] as const) {
    press({ key: 'k', ctrlKey: true })
    type(words)
    fireEvent.keyDown(field(), { key: 'Enter' })
    await later(0)
    expect(leave).toHaveBeenCalledTimes(times)
  }
  expect(run).toHaveBeenCalledOnce()
  end()
})

test.each(['New document', 'New spreadsheet', 'New deck', 'New room', 'New desk'])('"%s" stands first when it is typed', (name) => {
  press({ key: 'k', ctrlKey: true })
  type(name.toLowerCase())
  expect(rows()[0]?.textContent).toContain(name)
})

test('what changes the view of the desk shows the desk', async () => {
  useNodeStore.setState({ nodes: [node('d', 'Kitchen')], activeTaskId: 'd' })
  useWidgetStore.setState({ layoutHydratedFor: 'd', zoom: 0.5 })
  useViewStore.getState().goMail()
  press({ key: 'k', ctrlKey: true })
  type('zoom to 100%')
  fireEvent.keyDown(field(), { key: 'Enter' })
  await later(50)
  expect([useViewStore.getState().view, useWidgetStore.getState().zoom]).toEqual([{ kind: 'task', taskId: 'd' }, 1])
})

test('a web address is opened, and nothing that only looks like one', () => {
  press({ key: 'k', ctrlKey: true })
  type('notes.txt')
  expect(rows()).toEqual([])
  type(' www.example.org/a?b=1 ')
  expect(rows().map((row) => row.textContent)).toEqual([expect.stringContaining('Open example.org')])
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(core.argsOf('files:openExternal')).toEqual([['https://www.example.org/a?b=1']])
})

test.each(['calender', 'pasword', 'kebyoard', 'setings', 'new design', 'new drawing'])('“%s” is found all the same', (typed) => {
  press({ key: 'k', ctrlKey: true })
  type(typed)
  expect(rows().length).toBeGreaterThan(0)
})

test.each([
  ['import', 'Backup, export and import'],
  ['dark', 'Theme, text and colours'],
  // As the sidebar names them.
  ['chat', 'OmbrixChat'],
  ['call', 'OmbrixCall'],
])('“%s” leads first to “%s”', (typed, name) => {
  press({ key: 'k', ctrlKey: true })
  type(typed)
  expect(rows()[0]?.textContent).toContain(name)
})

test('what was typed here can become a thought', () => {
  press({ key: 'k', ctrlKey: true })
  type(' ask mum about the sofa')
  fireEvent.keyDown(field(), { key: 'Enter', ctrlKey: true })
  expect(useCaptureConsoleStore.getState()).toMatchObject({ open: true, initialText: 'ask mum about the sofa' })
  expect(useCommandPalette.getState().open).toBe(false)
  act(() => useCaptureConsoleStore.getState().close())
})

test('the search waits for a pause, drops late answers, and keeps its hits when it fails', async () => {
  const answers: ((hits: SearchHit[]) => void)[] = []
  core.answer({ search: { query: () => new Promise<SearchHit[]>((done) => answers.push(done)) } })
  press({ key: 'k', ctrlKey: true })
  type('q')
  await later(500)
  type(' qz')
  await later(159)
  expect(core.argsOf('search:query')).toEqual([])
  await later(1)
  expect(core.argsOf('search:query')).toEqual([['qz']])
  type('qzx')
  await later(160)
  answers[1]?.([hit({ type: 'mail', id: '042', title: 'New one' })])
  answers[0]?.([hit({ title: 'Late one' })])
  await later(0)
  expect(rows().map((row) => row.textContent)).toEqual([expect.stringContaining('New one')])

  core.answer({ search: { query: () => Promise.reject(new Error('busy')) } })
  type('qzxw')
  await later(160)
  expect(rows()).toHaveLength(1)
  fireEvent.click(rows()[0] as HTMLElement)
  expect(useViewStore.getState().view).toEqual({ kind: 'mail', openUid: '42' })
})

test('"Enter" waits for what the words mean, and later keys are for what that opens', async () => {
  core.answer({ search: { query: (words) => (words === 'qz' ? [hit({ type: 'mail', id: '041' })] : [hit({ type: 'mail', id: '042' })]) } })
  press({ key: 'k', ctrlKey: true })
  type('qz')
  await later(160)
  type('qzx')
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(useCommandPalette.getState().open).toBe(true)
  expect(fireEvent.keyDown(field(), { key: 'h' })).toBe(false)
  await later(160)
  expect([useCommandPalette.getState().open, useViewStore.getState().view]).toEqual([false, { kind: 'mail', openUid: '42' }])
})

test('what was found on a desk says on which', async () => {
  useNodeStore.setState({ nodes: [node('a', 'Kitchen'), node('b', 'Class trip')] })
  const onDesks = ['a', 'b'].map((taskId) => hit({ type: 'widget', id: `on ${taskId}`, title: 'Shopping', snippet: 'Shopping', taskId }))
  core.answer({ search: { query: () => onDesks } })
  press({ key: 'k', ctrlKey: true })
  type('shopping')
  await later(160)
  expect(screen.getByText('On a desk · Kitchen')).toBeTruthy()
  expect(screen.getByText('On a desk · Class trip')).toBeTruthy()
})

test('desks of the same name are told apart, and an open editor offers its commands', async () => {
  core.answer({ widgets: { countsByTask: (ids) => Object.fromEntries(ids.map((id, at) => [id, at])) } })
  useNodeStore.setState({ nodes: [node('a', 'Notes'), node('b', ' notes'), node('c', 'Other')] })
  const run = vi.fn()
  const end = offerEditorCommands('Document', [{ id: 'bold', label: 'Make bold', hint: '', icon: 'format_bold', run }])
  press({ key: 'k', ctrlKey: true })
  await later(0)
  expect(core.argsOf('widgets:countsByTask')).toEqual([[['a', 'b']]])
  expect(screen.getByText('Desk · 1 work widget')).toBeTruthy()
  expect(field().getAttribute('placeholder')).toBe('Command the document, or search everything…')
  type('bold')
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(run).toHaveBeenCalledOnce()
  expect(screen.queryByRole('dialog')).toBeNull()
  act(end)
  press({ key: 'k', ctrlKey: true })
  expect(field().getAttribute('placeholder')).toMatch(/^Search everything/)
})

test('an editor on a desk offers its commands while the user works in it', async () => {
  document.body.insertAdjacentHTML('beforeend', '<div data-hosted-document="letter"><input id="letter" /></div><input id="other" />')
  const focus = (id: string) => act(() => document.getElementById(id)?.focus())
  const bold = { id: 'bold', label: 'Make bold', hint: '', icon: 'format_bold', run: vi.fn() }
  const end = offerEditorCommands('Document', [bold], 'letter')
  const offered = async () => {
    press({ key: 'k', ctrlKey: true })
    await later(0)
    const isOffered = screen.queryByText('Make bold') !== null
    press({ key: 'k', ctrlKey: true })
    await later(0)
    return isOffered
  }
  expect(await offered()).toBe(false)
  focus('letter')
  expect(await offered()).toBe(true)
  focus('other')
  expect(await offered()).toBe(false)
  end()
})
