import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { takeServiceAddress } from '../../lib/cloud/endpoints.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import { block } from './closing.block.tsx'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

test('whoever has closed the account is told what that means', async () => {
  // As newer browsers answer.
  Element.prototype.scrollIntoView = () => Promise.resolve() as never
  takeServiceAddress('https://account.test')
  answerCalls({ account: { clearSession: () => undefined } })
  const closed = { ok: true, closed: true, closedAt: 1, eraseAt: Date.UTC(2028, 0, 1, 12), notRestorable: ['1 shared link'], held: [] }
  vi.stubGlobal('fetch', async () => Response.json(closed))
  useAccountStore.setState({ sessionToken: 'token', account: { id: 'a', email: 'ada@example.org' } })
  useCapabilitiesStore.setState({ account_archive: true })
  const Closing = block.component
  render(<Closing />)
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  press('Close and archive my account')
  fireEvent.change(screen.getByLabelText('Type CLOSE to confirm'), { target: { value: 'CLOSE' } })
  fireEvent.change(screen.getByLabelText('Your password'), { target: { value: 'correct horse' } })
  press('Close my account')
  await screen.findByText('Your account is closed and archived.')
  expect(screen.getByText('1 shared link')).toBeTruthy()
  expect(useAccountStore.getState().sessionToken).toBeNull()
})
