import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { QuickMeetingDialog } from './QuickMeetingDialog.tsx'

afterEach(cleanup)

test('who has to sign in first is not kept from it, and finds the meeting as it was written', async () => {
  answerCalls({})
  const onClose = vi.fn()
  render(<QuickMeetingDialog onClose={onClose} />)
  await userEvent.type(screen.getByLabelText('Title'), 'Case conference')
  await userEvent.click(screen.getByRole('button', { name: 'Start' }))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(useSignInPromptStore.getState().open).toBe(true)
  expect(screen.queryByRole('alert')).toBeNull()
  cleanup()
  render(<QuickMeetingDialog onClose={onClose} />)
  expect((screen.getByLabelText('Title') as HTMLInputElement).value).toBe('Case conference')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
})

test('a meeting begun earlier keeps its day, unless that has passed', async () => {
  answerCalls({})
  const day = () => screen.getByLabelText<HTMLInputElement>('Day')
  const reopen = () => {
    cleanup()
    render(<QuickMeetingDialog onClose={vi.fn()} />)
  }
  reopen()
  await userEvent.type(screen.getByLabelText('Title'), 'Rota')
  await userEvent.click(screen.getByRole('radio', { name: 'Schedule' }))
  for (const [chosen, isKept] of [
    ['2999-01-11', true],
    ['2020-01-11', false],
  ] as const) {
    fireEvent.change(day(), { target: { value: chosen } })
    reopen()
    expect(day().value === chosen).toBe(isKept)
  }
})
