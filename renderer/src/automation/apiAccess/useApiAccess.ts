// The local API as its screen shows and changes it. A failure leaves what was last known on the screen.
import { useCallback, useEffect, useRef, useState } from 'react'
import type { ApiStatus, ApiToken } from '../../../../shared/localApi/access.ts'
import { api } from '../../lib/api/index.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'

const LAST_PORT = 65_535
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

export interface ShownSecret {
  id: string
  name: string
  secret: string
}

export function useApiAccess() {
  const [status, setStatus] = useState<ApiStatus | null>(null)
  const [tokens, setTokens] = useState<readonly ApiToken[] | null>(null)
  const [error, setError] = useState('')
  const [port, setPort] = useState('')
  const [shown, setShown] = useState<ShownSecret | null>(null)
  const [creating, setCreating] = useState(false)
  // Two clicks may come before the first has been drawn.
  const isCreating = useRef(false)

  const keep = useCallback((next: ApiStatus) => {
    setStatus(next)
    setPort(String(next.port))
    setError(next.error ?? '')
  }, [])
  const attempt = useCallback(async (failure: string, work: () => Promise<void>): Promise<boolean> => {
    setError('')
    try {
      await work()
      return true
    } catch (fault) {
      setError(`${failure}: ${messageOf(fault)}`)
      return false
    }
  }, [])
  const load = useCallback(
    () =>
      attempt('Could not load the API status', async () => {
        const [next, list] = await Promise.all([api.apiAccess.status(), api.apiAccess.listTokens()])
        keep(next)
        setTokens(list)
      }),
    [attempt, keep],
  )
  useEffect(() => {
    void load()
    // Back from the terminal, the user looks whether their tool has come through, and whether the server has.
    const readUses = () => {
      api.apiAccess.listTokens().then(setTokens, () => {})
      api.apiAccess.status().then(setStatus, () => {})
    }
    addEventListener('focus', readUses)
    return () => removeEventListener('focus', readUses)
  }, [load])

  const applyPort = () => {
    const number = Number(port)
    if (!(number > 0 && number <= LAST_PORT)) return setError(`Enter a port between 1 and ${LAST_PORT}.`)
    void attempt('Could not set the port', async () => keep(await api.apiAccess.setPort(number)))
  }
  const create = async (name: string, mayWrite: boolean): Promise<boolean> => {
    if (isCreating.current) return false
    isCreating.current = true
    setCreating(true)
    const made = await attempt('Could not create the token', async () => {
      const { token, secret } = await api.apiAccess.createToken(name || 'Token', mayWrite ? ['read', 'write'] : ['read'])
      setShown({ id: token.id, name: token.name, secret })
    })
    isCreating.current = false
    setCreating(false)
    if (made) await load()
    return made
  }
  const revoke = async (id: string) => {
    const name = tokens?.find((one) => one.id === id)?.name
    const body = 'Programs that use it can do nothing more here. A new token has another secret.'
    if (!(await askToConfirm({ title: `Revoke “${name ?? 'this token'}”?`, body, confirmLabel: 'Revoke', danger: true }))) return
    const done = await attempt('Could not revoke the token', async () => {
      await api.apiAccess.revokeToken(id)
      setShown((one) => (one?.id === id ? null : one))
    })
    if (done) await load()
  }

  return {
    status,
    tokens,
    error,
    port,
    setPort,
    applyPort,
    setEnabled: (enabled: boolean) =>
      void attempt('Could not change the server state', async () => keep(await api.apiAccess.setEnabled(enabled))),
    shown,
    creating,
    create,
    revoke,
  }
}
export type ApiAccess = ReturnType<typeof useApiAccess>
