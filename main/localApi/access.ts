// Switching the local API on and off and moving it to another port, one change after the other: several windows may ask at once.
import { API_HOST, type ApiStatus, isValidApiPort } from '../../shared/localApi/access.ts'
import { getApiConfig, setApiConfig } from './config.ts'
import { isApiServerRunning, startApiServer, stopApiServer } from './server.ts'

export function apiStatus(error?: string): ApiStatus {
  const status = { ...getApiConfig(), host: API_HOST, running: isApiServerRunning() } as const
  return error ? { ...status, error } : status
}

let last: Promise<unknown> = Promise.resolve()
function afterOthers<T>(change: () => Promise<T>): Promise<T> {
  const own = last.then(change)
  last = own.catch(() => {})
  return own
}

export const setApiEnabled = (enabled: boolean): Promise<ApiStatus> =>
  afterOthers(async () => {
    const { port } = setApiConfig({ enabled })
    if (!enabled) {
      await stopApiServer()
      return apiStatus()
    }
    const started = await startApiServer(port)
    if (started.ok) return apiStatus()
    setApiConfig({ enabled: false })
    return apiStatus(started.error)
  })

/** A port that cannot be taken leaves the server where it was. */
export const setApiPort = (port: number): Promise<ApiStatus> =>
  afterOthers(async () => {
    if (!isValidApiPort(port)) return apiStatus('Port must be a whole number between 1024 and 65535.')
    const before = getApiConfig().port
    // To start anew would cut the calls that are under way.
    if (port === before) return apiStatus()
    if (!isApiServerRunning()) {
      setApiConfig({ port })
      return apiStatus()
    }
    await stopApiServer()
    const moved = await startApiServer(port)
    if (moved.ok) {
      setApiConfig({ port })
      return apiStatus()
    }
    await startApiServer(before)
    return apiStatus(moved.error)
  })

export const startIfEnabled = (): Promise<void> =>
  afterOthers(async () => {
    const { enabled, port } = getApiConfig()
    if (!enabled) return
    const started = await startApiServer(port)
    if (!started.ok) console.warn('[localApi] not started:', started.error)
  })
