// What happens once after the first sign-in: the desk that was asked for before installing, and one usage summary, with consent.
import { api } from '../lib/api/index.ts'
import { pendingBuildPrompt } from '../lib/cloud/account.ts'
import { cloudEndpoints } from '../lib/cloud/endpoints.ts'
import { requestAiDeskBuild } from '../lib/services/deskRequests.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { usageSummaryAllowed } from '../settings/index.ts'

const MOST_TITLE = 60
export const titleOfPrompt = (prompt: string): string =>
  prompt.length > MOST_TITLE ? `${prompt.slice(0, MOST_TITLE - 3).trimEnd()}…` : prompt

async function buildPendingDesk(session: string): Promise<void> {
  const prompt = await pendingBuildPrompt(session)
  if (!prompt) return
  const { id } = await useNodeStore.getState().create({ kind: 'task', parentId: null, title: titleOfPrompt(prompt) })
  useNodeStore.getState().setActive(id)
  useViewStore.getState().goTask(id)
  requestAiDeskBuild(prompt)
}

export interface FirstRunTelemetry {
  httpUrl: string
  token: string
  accountId: string
  enabled: boolean
  storage: Pick<Storage, 'getItem' | 'setItem'>
  fetchImpl: typeof fetch
  props: () => Promise<unknown>
  now?: () => number
}
export async function sendFirstRunTelemetry(given: FirstRunTelemetry): Promise<'already-sent' | 'disabled' | 'sent' | 'failed'> {
  const { httpUrl, token, accountId, enabled, storage, fetchImpl, props, now = Date.now } = given
  const key = `zv.first-run-summary.${accountId}`
  if (storage.getItem(key)) return 'already-sent'
  if (!enabled) return 'disabled'
  try {
    const summary = (await props()) as object
    const reply = await fetchImpl(`${httpUrl.replace(/\/+$/, '')}/telemetry`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify({ ...summary, consent: true }),
    })
    if (!reply.ok) return 'failed'
  } catch {
    return 'failed'
  }
  try {
    storage.setItem(key, String(now()))
  } catch {
    // It would be sent once more.
  }
  return 'sent'
}

let lastAccount: string | null = null
export function runFirstSignInEffects(): void {
  const { sessionToken, account } = useAccountStore.getState()
  if (!sessionToken || !account || lastAccount === account.id) return
  lastAccount = account.id
  buildPendingDesk(sessionToken).catch((error: unknown) => console.error('[welcome] the desk asked for was not made:', error))
  void sendFirstRunTelemetry({
    httpUrl: cloudEndpoints.httpUrl,
    token: sessionToken,
    accountId: account.id,
    enabled: usageSummaryAllowed(),
    storage: localStorage,
    fetchImpl: fetch,
    props: () => api.ai.collectTelemetry(),
  })
}
