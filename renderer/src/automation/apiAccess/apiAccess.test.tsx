import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ApiStatus, ApiToken } from '../../../../shared/localApi/access.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { usePromptStore } from '../../lib/prompt/prompts.ts'
import ApiAccessView from './ApiAccessView.tsx'

let core: FakeCore
let status: ApiStatus
let tokens: ApiToken[]
const user = userEvent.setup()

beforeEach(() => {
  status = { enabled: false, port: 8787, host: '127.0.0.1', running: false }
  tokens = []
  core = answerCalls({
    apiAccess: {
      status: () => status,
      listTokens: () => tokens,
      setEnabled: (enabled) => {
        status = { ...status, enabled, running: enabled }
        return status
      },
      setPort: (port) => (port < 1024 ? { ...status, error: 'Port must be a whole number between 1024 and 65535.' } : { ...status, port }),
      createToken(name, scopes) {
        const token = { id: `t${tokens.length}`, name, scopes: scopes as string[], createdAt: 1, lastUsedAt: null }
        tokens = [token, ...tokens]
        return { token, secret: 'omb_1234' }
      },
      revokeToken(id) {
        tokens = tokens.filter((token) => token.id !== id)
        return true
      },
    },
  })
})
afterEach(cleanup)

test('the server is switched on, and a port it cannot take goes back to the one it has', async () => {
  render(<ApiAccessView />)
  await user.click(await screen.findByRole('switch', { name: 'Enabled' }))
  expect(await screen.findByText('http://127.0.0.1:8787')).toBeTruthy()
  const port = screen.getByLabelText('Port') as HTMLInputElement
  const type = async (text: string) => {
    await user.clear(port)
    await user.type(port, `${text}{Enter}`)
  }
  for (const wrong of ['0', '70000', 'x']) {
    await type(wrong)
    expect((await screen.findByRole('alert')).textContent).toBe('Enter a port between 1 and 65535.')
  }
  expect(core.argsOf('api:setPort')).toEqual([])
  await type('80')
  await waitFor(() => expect(port.value).toBe('8787'))
  expect(screen.getByRole('alert').textContent).toBe('Port must be a whole number between 1024 and 65535.')
})

test('a token is shown once, made once by two clicks, and gone from the screen when it is taken back', async () => {
  render(<ApiAccessView />)
  await user.type(await screen.findByPlaceholderText('Token name'), 'Kiln')
  await user.click(screen.getByLabelText('Allow write'))
  await user.dblClick(screen.getByRole('button', { name: 'Create' }))
  expect(await screen.findByText('omb_1234')).toBeTruthy()
  expect(core.argsOf('api:createToken')).toEqual([['Kiln', ['read', 'write']]])
  expect(await screen.findByText('read/write')).toBeTruthy()
  await user.click(screen.getByRole('button', { name: 'Revoke token' }))
  expect(usePromptStore.getState().req?.title).toBe('Revoke “Kiln”?')
  act(() => usePromptStore.getState().settle(''))
  expect(await screen.findByText('No tokens yet. Create one to call the API.')).toBeTruthy()
  expect(screen.queryByText('omb_1234')).toBeNull()
})
