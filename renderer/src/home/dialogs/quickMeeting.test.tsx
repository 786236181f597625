import { cleanup, render, screen, waitFor } from '@testing-library/react'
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
})
