import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { announceWorkItems } from '../../lib/stores/workItems.ts'
import CaptureConsole, { draftAsTyped } from './CaptureConsole.tsx'
import { FocusBell } from './FocusBell.tsx'
import { answerCaptureRequests } from './openCapture.start.ts'

let core: FakeCore
const ends: (() => void)[] = []
const Shown = () => useCaptureConsoleStore(({ open }) => open) && <CaptureConsole />
beforeEach(() => {
  vi.useFakeTimers()
  core = answerCalls({
    people: { setDirectory: () => undefined },
    workItems: {
      classify: () => ({
        intentClass: 'to_do',
        confidence: 1,
        title: 'Call Dana by Friday',
        dueAt: null,
        clarify: null,
        via: 'rules',
        secondaries: [],
        people: [],
        personClarify: null,
        tags: [],
      }),
      scanPeople: () => ({ people: [], clarify: null }),
      proposeCleanup: () => null,
      create: (draft) => ({ id: 'new', ...draft }) as unknown as WorkItem,
    },
  })
  ends.push(answerCaptureRequests())
  render(<Shown />)
})
afterEach(async () => {
  for (const end of ends.splice(0)) end()
  act(useCaptureConsoleStore.getState().close)
  // Keys are kept until the dialog is gone from the screen.
  await pause(100)
  cleanup()
  vi.useRealTimers()
})
const pause = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const ask = (detail?: object) => act(() => void dispatchEvent(new CustomEvent('zv:command-new-work-item', { detail })))

test('120 characters stay; 121 are cut, with the whole text in the notes', () => {
  expect(draftAsTyped('x'.repeat(120), '  ')).toEqual({ title: 'x'.repeat(120), notes: null })
  expect(draftAsTyped('x'.repeat(121), ' more ')).toEqual({ title: `${'x'.repeat(117)}…`, notes: `${'x'.repeat(121)}\n\nmore` })
})

test('words are filed as they stand, and stay when that fails', async () => {
  ask()
  const field = screen.getByLabelText('WHAT NEEDS YOU?')
  expect(document.activeElement).toBe(field)
  core.answer({ workItems: { create: () => Promise.reject(new Error('The disk is full.')) } })
  fireEvent.change(field, { target: { value: ' the spare key ' } })
  fireEvent.keyDown(field, { key: 'Enter', ctrlKey: true })
  await pause()
  expect(screen.getByRole('alert').textContent).toBe('The disk is full.')
  expect((field as HTMLTextAreaElement).value).toBe(' the spare key ')
  core.answer({ workItems: { create: (draft) => ({ id: 'new', ...draft }) as unknown as WorkItem } })
  fireEvent.keyDown(field, { key: 'Enter', metaKey: true })
  fireEvent.keyDown(field, { key: 'Enter', metaKey: true })
  await pause()
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(core.argsOf('workItems:create')).toHaveLength(2)
  expect(core.argsOf('workItems:create')[1]?.[0]).toMatchObject({ title: 'the spare key', notes: null, intentClass: 'to_remember' })
})

test('opened with words it goes straight to filing, and an opening right after filing stays', async () => {
  ask({ captureText: 'call dana', source: { deskId: 'd', sourceType: 'widget', sourceRef: 'w' } })
  await pause()
  const title = screen.getByLabelText('Title') as HTMLTextAreaElement
  expect(title.value).toBe('Call Dana by Friday')
  expect(document.activeElement).toBe(title)
  fireEvent.keyDown(title, { key: 'Enter' })
  await pause(10)
  await pause(50)
  expect(core.argsOf('workItems:create')[0]?.[0]).toMatchObject({ title: 'Call Dana by Friday', parentId: 'd', sourceRef: 'w' })
  ask()
  await pause(1000)
  expect(screen.getByLabelText('WHAT NEEDS YOU?')).toBeTruthy()
})

test('a tidier title without a note costs none of the typed words', async () => {
  core.answer({ workItems: { proposeCleanup: () => ({ title: 'Call Dana', note: '' }) } })
  ask({ captureText: 'um call dana about the 900 for the bus' })
  await pause()
  fireEvent.keyDown(screen.getByLabelText('Title'), { key: 'Enter' })
  await pause(10)
  expect(core.argsOf('workItems:create')[0]?.[0]).toMatchObject({ title: 'Call Dana', notes: 'um call dana about the 900 for the bus' })
})

test('words that went through the filing, or were erased again, do not come back', async () => {
  const field = () => screen.getByLabelText('WHAT NEEDS YOU?') as HTMLTextAreaElement
  ask()
  fireEvent.change(field(), { target: { value: 'call dana' } })
  fireEvent.keyDown(field(), { key: 'Enter' })
  // The words are still being read.
  fireEvent.keyDown(document.activeElement as Element, { key: 'Enter' })
  await pause(1000)
  expect(core.argsOf('workItems:create')[0]?.[0]).toMatchObject({ title: 'Call Dana by Friday' })
  ask()
  expect(field().value).toBe('')
  for (const value of ['m', '']) fireEvent.change(field(), { target: { value } })
  act(useCaptureConsoleStore.getState().close)
  ask()
  expect(field().value).toBe('')
})

test('a thought that comes while another is read or filed has the field for itself, and neither is lost', async () => {
  const field = () => screen.getByLabelText('WHAT NEEDS YOU?') as HTMLTextAreaElement
  const type = (value: string) => fireEvent.change(field(), { target: { value } })
  ask()
  type('call dana')
  fireEvent.keyDown(field(), { key: 'Enter' })
  await pause()
  ask()
  await pause(20)
  expect([field().value, document.activeElement]).toEqual(['', field()])
  type('buy tape')
  fireEvent.keyDown(field(), { key: 'Enter' })
  await pause()
  let file = () => {}
  core.answer({
    workItems: { create: (draft) => new Promise((done) => (file = () => done({ id: 'new', ...draft } as unknown as WorkItem))) },
  })
  fireEvent.keyDown(screen.getByLabelText('Title'), { key: 'Enter' })
  await pause(800)
  ask()
  type('ring sam')
  file()
  await pause(1000)
  expect(field().value).toBe('ring sam')
  core.answer({ workItems: { create: (draft) => ({ id: 'next', ...draft }) as unknown as WorkItem } })
  fireEvent.keyDown(field(), { key: 'Enter', ctrlKey: true })
  await pause()
  ask()
  expect(field().value).toBe('call dana')
  type('')
})

test('a thought that comes while the last one is filed as typed is not closed away with it', async () => {
  let file = () => {}
  core.answer({
    workItems: { create: (draft) => new Promise((done) => (file = () => done({ id: 'new', ...draft } as unknown as WorkItem))) },
  })
  const field = () => screen.getByLabelText('WHAT NEEDS YOU?') as HTMLTextAreaElement
  ask()
  fireEvent.change(field(), { target: { value: 'call dana' } })
  fireEvent.keyDown(field(), { key: 'Enter', ctrlKey: true })
  ask()
  await pause(20)
  fireEvent.change(field(), { target: { value: 'ring sam' } })
  file()
  await pause()
  expect(field().value).toBe('ring sam')
  fireEvent.change(field(), { target: { value: '' } })
  expect(localStorage.getItem('zv.capture.unfiled')).toBe('[]')
})

test('the bell counts what needs the user, keeps its number when asking fails, and is not there for nothing', async () => {
  let headline = 0
  core.answer({ workItems: { badgeCounts: () => ({ headline, byIntent: {} }) } })
  render(<FocusBell />)
  await pause()
  expect(screen.queryByTestId('focus-bell')).toBeNull()
  headline = 100
  act(announceWorkItems)
  await pause()
  expect(screen.getByTestId('focus-bell').textContent).toContain('99+')
  expect(screen.getByTestId('focus-bell').getAttribute('aria-label')).toBe('Focus: 100 tasks need you')
  core.answer({ workItems: { badgeCounts: () => Promise.reject(new Error('busy')) } })
  await pause(60_000)
  expect(screen.getByTestId('focus-bell')).toBeTruthy()
  cleanup()
  // At the next start it is there with the first picture, and pushes nothing aside.
  render(<FocusBell />)
  expect(screen.getByTestId('focus-bell').textContent).toContain('99+')
})

test('words dismissed by a stray press are there at the next opening, and gone once filed', async () => {
  const typed = () => (screen.getByLabelText('WHAT NEEDS YOU?') as HTMLTextAreaElement).value
  ask()
  fireEvent.change(screen.getByLabelText('WHAT NEEDS YOU?'), { target: { value: 'the spare key' } })
  act(useCaptureConsoleStore.getState().close)
  // What a menu hands over in between does not take their place.
  ask({ captureText: 'call dana', source: { sourceRef: 'w' } })
  await pause()
  act(useCaptureConsoleStore.getState().close)
  ask()
  expect(typed()).toBe('the spare key')
  fireEvent.keyDown(screen.getByLabelText('WHAT NEEDS YOU?'), { key: 'Enter', ctrlKey: true })
  await pause()
  ask()
  expect(typed()).toBe('')
})

test('what was typed elsewhere, and all that was made of it, is there after Escape until it is filed', async () => {
  const field = (name: string) => screen.getByLabelText(name) as HTMLTextAreaElement
  const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } })
  ask()
  type('WHAT NEEDS YOU?', 'the spare key')
  act(useCaptureConsoleStore.getState().close)
  ask({ captureText: 'call dana' })
  await pause()
  type('Title', 'Call Dana Lind')
  type('Notes', 'only after five')
  fireEvent.click(screen.getByRole('radio', { name: 'Tomorrow' }))
  act(useCaptureConsoleStore.getState().close)

  ask()
  expect([field('WHAT NEEDS YOU?').value, field('NOTES').value]).toEqual(['call dana', 'only after five'])
  fireEvent.keyDown(field('WHAT NEEDS YOU?'), { key: 'Enter' })
  await pause()
  expect([field('Title').value, field('Notes').value]).toEqual(['Call Dana Lind', 'only after five'])
  expect(screen.getByRole('radio', { name: 'Tomorrow' }).getAttribute('aria-checked')).toBe('true')
  fireEvent.keyDown(field('Title'), { key: 'Enter' })
  await pause(1000)
  ask()
  expect(field('WHAT NEEDS YOU?').value).toBe('the spare key')
})

test('what was chosen stays when the words are put right, and another thought begins without it', async () => {
  const field = (name: string) => screen.getByLabelText(name) as HTMLTextAreaElement
  const type = (value: string, name = 'WHAT NEEDS YOU?') => fireEvent.change(field(name), { target: { value } })
  const goBack = () => fireEvent.click(screen.getByRole('button', { name: '← back to your words' }))
  const reading = { intentClass: 'to_do', confidence: 1, dueAt: null, clarify: null, via: 'rules', personClarify: null } as const
  const tagsOf = (words: string) => words.split(' ').slice(-1)
  core.answer({ workItems: { classify: (title) => ({ ...reading, title, secondaries: [], people: [], tags: tagsOf(title) }) } })
  const read = async (words: string) => {
    type(words)
    fireEvent.keyDown(field('WHAT NEEDS YOU?'), { key: 'Enter' })
    await pause()
    return [
      field('Title').value,
      screen.getByRole('button', { pressed: true }).lastChild?.textContent,
      screen.getByRole('radio', { checked: true }).textContent,
      field('Urgency').value,
      ...screen.getAllByLabelText(/^Remove /).map((remove) => remove.getAttribute('aria-label')),
    ]
  }
  ask()
  await read('pay the bus')
  fireEvent.click(screen.getByRole('button', { name: 'Decide' }))
  fireEvent.click(screen.getByRole('radio', { name: 'Tomorrow' }))
  type('high', 'Urgency')
  type('trip', 'Tags and mentions')
  fireEvent.keyDown(field('Tags and mentions'), { key: 'Enter' })
  goBack()
  expect(await read('pay the train')).toEqual(['pay the train', 'Decide', 'Tomorrow', 'high', 'Remove train', 'Remove trip'])
  act(useCaptureConsoleStore.getState().close)
  ask()
  expect(await read('pay the taxi')).toEqual(['pay the taxi', 'To Do', 'Someday', 'normal', 'Remove taxi'])
  type('high', 'Urgency')
  goBack()
  // Written over all that was there.
  type('w')
  expect(await read('water the plants')).toEqual(['water the plants', 'To Do', 'Someday', 'normal', 'Remove plants'])
  goBack()
  type('')
})
