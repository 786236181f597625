import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import PromptDialog from './PromptDialog.tsx'
import { askForName, askForText, askToChoose, askToConfirm, askUntilUsed, NEW_COMMENT, usePromptStore } from './prompts.ts'
import { useNoOtherModalOpen } from './useNoOtherModalOpen.ts'

afterEach(() => {
  act(() => usePromptStore.getState().settle(null))
  cleanup()
  vi.useRealTimers()
})

const ask = async <T,>(question: () => Promise<T>) => {
  let answer!: Promise<T>
  await act(async () => {
    answer = question()
  })
  return () => answer
}
const key = (name: string, more = {}) => fireEvent.keyDown(document.activeElement ?? document.body, { key: name, ...more })

test.each([
  ['confirms text', () => askForText({ title: 'Name', initial: 'Kiln' }), {}, 'Kiln'],
  ['confirms a question', () => askToConfirm({ title: 'Sure?' }), {}, true],
  ['keeps to the safe answer', () => askToConfirm({ title: 'Sign in?', cancelIsDefault: true }), {}, false],
  ['ends long text only with Control', () => askForText({ title: 'Comment', initial: 'a', multiline: true }), { ctrlKey: true }, 'a'],
])('Enter %s', async (_name, question, held, expected) => {
  render(<PromptDialog />)
  const answer = await ask<unknown>(question)
  // On a button Enter is that button's own press.
  if (document.activeElement instanceof HTMLButtonElement) fireEvent.click(document.activeElement)
  else key('Enter', held)
  expect(await answer()).toBe(expected)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('Enter leaves choices and long text open, Escape answers with nothing and goes no further', async () => {
  const beneath = vi.fn()
  addEventListener('keydown', beneath)
  render(<PromptDialog />)
  const chosen = await ask(() => askToChoose({ title: 'Where?', choices: [{ value: 'here', label: 'Here' }] }))
  key('Enter')
  fireEvent.click(screen.getByText('Here'))
  expect(await chosen()).toBe('here')
  const text = await ask(() => askForText({ title: 'Comment', initial: 'a', multiline: true }))
  key('Enter')
  expect(screen.getByRole('textbox')).toBe(document.activeElement)
  beneath.mockClear()
  key('Escape')
  expect(await text()).toBeNull()
  expect(beneath).not.toHaveBeenCalled()
  removeEventListener('keydown', beneath)
})

test.each([
  ['stands after a press beside it', (dialog: HTMLElement) => fireEvent.mouseDown(dialog.parentElement as HTMLElement), 'Kiln room'],
  ['is taken back by Escape', (dialog: HTMLElement) => fireEvent.keyDown(dialog, { key: 'Escape' }), null],
])('a new name %s', async (_what, leave, expected) => {
  render(<PromptDialog />)
  const answer = await ask(() => askForName('Rename this desk', 'Kiln'))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Kiln room' } })
  leave(screen.getByRole('dialog'))
  expect(await answer()).toBe(expected)
})

test('a comment that could not be sent stands there again, and outlives a forced end', async () => {
  vi.useFakeTimers()
  const send = vi.fn(async () => send.mock.calls.length > 1)
  render(<PromptDialog />)
  const done = await ask(() => askUntilUsed(NEW_COMMENT, send))
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
  const stored = () => JSON.stringify({ ...localStorage })
  const sendNow = () => act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Comment' })))
  fireEvent.change(field(), { target: { value: 'Who brings milk?' } })
  await sendNow()
  expect(field().value).toBe('Who brings milk?')
  await act(async () => void (await vi.advanceTimersByTimeAsync(1000)))
  expect(stored()).toContain('Who brings milk?')
  await sendNow()
  await done()
  expect(stored()).not.toContain('Who brings milk?')
})

test('a question that another one replaces is answered', async () => {
  const first = await ask(() => askToConfirm({ title: 'First?' }))
  const second = await ask(() => askToConfirm({ title: 'Second?' }))
  expect(await first()).toBe(false)
  act(() => usePromptStore.getState().settle(''))
  expect(await second()).toBe(true)
})

const Waiting = () => <p>{useNoOtherModalOpen('triage', 750) ? 'free' : 'waiting'}</p>

test('what wants to interrupt waits until every other dialog has closed', async () => {
  vi.useFakeTimers()
  const page = (dialogs: string[]) => (
    <>
      <Waiting />
      {dialogs.map((owner) => (
        <div key={owner} role="dialog" aria-modal="true" data-interruption-owner={owner} />
      ))}
    </>
  )
  const later = (time: number) => act(async () => void (await vi.advanceTimersByTimeAsync(time)))
  const shown = render(page(['other']))
  await later(2000)
  expect(screen.queryByText('free')).toBeNull()
  shown.rerender(page(['triage']))
  await later(700)
  expect(screen.queryByText('free')).toBeNull()
  await later(100)
  screen.getByText('free')
  shown.rerender(page(['triage', 'other']))
  await later(1)
  screen.getByText('waiting')
})
