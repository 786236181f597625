// Switching the local API on and off and moving it to another port, one change after the other: several windows may ask at once.
import { API_HOST, type ApiStatus, isValidApiPort } from '../../shared/localApi/access.ts'
import { getApiConfig, setApiConfig } from './config.ts'
import { isApiServerRunning, startApiServer, stopApiServer } from './server.ts'

const RETRY_MS = 60_000

/** Why the server, which is switched on, does not run. */
let waitsFor: string | undefined
let retry: NodeJS.Timeout | undefined

export function apiStatus(error = waitsFor): ApiStatus {
  const status = { ...getApiConfig(), host: API_HOST, running: isApiServerRunning() } as const
  return error ? { ...status, error } : status
}

function stopWaiting(): void {
  clearTimeout(retry)
  waitsFor = undefined
}

let last: Promise<unknown> = Promise.resolve()
function afterOthers<T>(change: () => Promise<T>): Promise<T> {
  const own = last.then(change)
  last = own.catch(() => {})
  return own
}

export const setApiEnabled = (enabled: boolean): Promise<ApiStatus> =>
  afterOthers(async () => {
    stopWaiting()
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
      if (waitsFor) await startOrWait()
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

/** Another program may have the port just now: agents and webhooks count on the server, so it is tried again until it runs. */
async function startOrWait(): Promise<void> {
  stopWaiting()
  const { enabled, port } = getApiConfig()
  if (!enabled) return
  const started = await startApiServer(port)
  if (started.ok) return
  console.warn('[localApi] not started:', started.error)
  waitsFor = `${started.error} The server starts by itself as soon as the port is free.`
  retry = setTimeout(startIfEnabled, RETRY_MS)
  retry.unref()
}

export const startIfEnabled = (): Promise<void> => afterOthers(startOrWait)

/** Soon after the start, and after a backup was restored, nobody has begun it yet: whoever looks sees what its switch says. */
export async function readApiStatus(): Promise<ApiStatus> {
  const { enabled, running, error } = apiStatus()
  if (enabled && !running && !error) await startIfEnabled()
  return apiStatus()
}
