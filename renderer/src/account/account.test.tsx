import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import type { CurrentAccount } from '../lib/cloud/account.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { takeKeysFromFields } from '../lib/shortcuts/keysFromFields.early.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import Gate from './Gate.tsx'
import { overlays } from './overlays.tsx'
import { SignInForm } from './SignInForm.tsx'
import { adoptSignInLink } from './signInLink.ts'

const account = { id: 'a', email: 'ada@example.org' }
let core: FakeCore
let reply: (path: string, body: Record<string, unknown>) => Response
const sent: Record<string, unknown>[] = []
beforeEach(() => {
  takeServiceAddress('https://account.test')
  sent.length = 0
  core = answerCalls({
    account: {
      rememberOfflineSignIn: () => true,
      canSaveSession: () => true,
      saveSession: () => undefined,
      offlineSignInEmail: () => 'ada@example.org',
      verifyOfflineSignIn: (_, password) => password === 'right',
    },
  })
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    sent.push(JSON.parse(body))
    return reply(new URL(address).pathname, sent.at(-1) ?? {})
  })
  useAccountStore.setState({ sessionToken: null, account: null, cachedEmail: 'ada@example.org', offlineSession: false })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const enter = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const json = (status: number, body: object) => Response.json(body, { status })

test.each([
  [401, { error: 'Invalid email or password.' }, 'Invalid email or password.'],
  [500, {}, 'The server could not sign you in (error 500). Please try again in a moment.'],
  [507, { message: 'The service is full.' }, 'The service is full.'],
  [200, {}, 'Server returned an unexpected response.'],
])('a log-in answered %i says why', async (status, body, sentence) => {
  reply = () => json(status, body)
  render(<SignInForm />)
  enter('Password', 'x')
  press('Log in')
  await screen.findByText(sentence)
})

test('without a keyring nothing is asked of the service: an account would be made that cannot be used here', async () => {
  core.answer({ account: { canSaveSession: () => false } })
  render(<SignInForm />)
  enter('Password', 'right')
  press('Log in')
  await screen.findByText(/^OS secure storage is unavailable/)
  expect(sent).toEqual([])
})

test('the second factor is asked for in the same form, and its first question is no error', async () => {
  reply = (_, { totp }) =>
    totp === '123456'
      ? json(200, { ok: true, sessionToken: 'token', account })
      : json(401, { twoFactorRequired: true, error: totp ? 'That code is wrong.' : 'Enter your code.' })
  render(<SignInForm />)
  enter('Password', 'right')
  press('Log in')
  await screen.findByLabelText('Authentication code')
  expect(screen.queryByRole('alert')).toBeNull()
  enter('Authentication code', '000000')
  await screen.findByText('That code is wrong.')
  enter('Authentication code', '123 456')
  await waitFor(() => expect(useAccountStore.getState()).toMatchObject({ sessionToken: 'token', account }))
  expect(core.argsOf('account:saveSession')).toEqual([[{ token: 'token', email: account.email }]])
})

test('without a line the last password opens the workspace, and another does not; the account comes back with the line', async () => {
  const online = fetch
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('there is no connection')
  })
  render(<SignInForm />)
  enter('Password', 'wrong')
  press('Log in')
  await screen.findByText(/^Could not reach the Ombrix server. Your desks are on this computer/)
  press('Sign in offline')
  await screen.findByText('That password is not right.')
  enter('Password', 'right')
  press('Sign in offline')
  await waitFor(() => expect(useAccountStore.getState()).toMatchObject({ offlineSession: true, sessionToken: null }))
  reply = () => json(200, { ok: true, sessionToken: 'token', account })
  vi.stubGlobal('fetch', online)
  dispatchEvent(new Event('online'))
  await waitFor(() => expect(useAccountStore.getState()).toMatchObject({ offlineSession: false, account }))
})

test('a session that the service ends takes no keys from whoever is typing', async () => {
  vi.stubGlobal('fetch', async () => json(401, { error: 'Sign in again.' }))
  core.answer({ account: { clearSession: () => undefined } })
  useAccountStore.setState({ bootStatus: 'ready', sessionToken: 'token', account, skippedAt: null, ended: null })
  const gate = overlays.find(({ name }) => name === 'sign-in-gate')
  const { result } = renderHook(() => gate?.useOpen?.())
  await act(() => useAccountStore.getState().recheck())
  expect([useAccountStore.getState().sessionToken, result.current]).toEqual([null, false])
  await act(() => useAccountStore.getState().signOut())
  expect(result.current).toBe(true)
})

test('without a service the form says so before anything is typed', () => {
  takeServiceAddress('')
  render(<SignInForm />)
  press('Create an account')
  expect(screen.getByRole('alert').textContent).toMatch(/^No account service is set yet/)
})

test('no key opens anything behind the sign-in page', async () => {
  const heard: string[] = []
  const hear = ({ key }: KeyboardEvent) => heard.push(key)
  addEventListener('keydown', hear)
  const stop = takeKeysFromFields()
  render(<Gate />)
  for (const key of [',', 'k', '/', 'o', 'n', 'a']) fireEvent.keyDown(screen.getByLabelText('Password'), { key, ctrlKey: true })
  await new Promise((done) => setTimeout(done, 10))
  stop()
  removeEventListener('keydown', hear)
  expect(heard).toEqual([])
})

test('a closed account comes back with its password', async () => {
  reply = (path) =>
    path === '/accounts/restore'
      ? json(200, { ok: true, restored: true, sessionToken: 'token', account, notRestored: [] })
      : json(403, { code: 'account_archived', archived: { closedAt: 1, eraseAt: 0 } })
  render(<SignInForm />)
  enter('Password', 'right')
  press('Log in')
  await screen.findByText('This account is closed. You can restore it, with its data.')
  press('Restore account')
  await waitFor(() => expect(useAccountStore.getState().sessionToken).toBe('token'))
})

test.each<[string, boolean, CurrentAccount['status'], boolean, string, string[]]>([
  ['begun here', true, 'unreachable', false, 'adopted', ['link@example.org']],
  ['of one’s own', false, 'ok', true, 'adopted', ['ada@example.org']],
  ['of a stranger', false, 'ok', false, 'declined', []],
  ['that is over', false, 'unauthenticated', true, 'invalid', []],
  ['that cannot be checked', false, 'unreachable', true, 'unreachable', []],
])('a sign-in link %s', async (_, startedHere, status, agrees, verdict, adopted) => {
  const emails: string[] = []
  const adopt = async ({ sessionToken, email }: { sessionToken: string; email: string }) => {
    emails.push(email)
    return { ok: true as const, sessionToken, account }
  }
  const handoff = { sessionToken: 't', email: 'link@example.org', handle: '', origin: 'open-url' as const, startedHere }
  const getMe = async (): Promise<CurrentAccount> => (status === 'ok' ? { status, account } : { status })
  expect(await adoptSignInLink(handoff, adopt, { getMe, alert: async () => {}, confirm: async () => agrees })).toBe(verdict)
  expect(emails).toEqual(adopted)
})
