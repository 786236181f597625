// Sends what the user allowed to the account service while they are signed in. Each switch is read again right before its request,
// so that after turning one off nothing more leaves, repeated attempts included. A failure is silent: the next run tries again.
import { api } from '../../lib/api/index.ts'
import { askAccountService } from '../../lib/cloud/accountService.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import { crashReportsAllowed, usageSummaryAllowed, useSharingSwitches } from './switches.ts'

const FIRST_RUN = 8000
const EVERY = 6 * 3_600_000
const GAP_AT_FOCUS = 3_600_000
const RETRIES = [5000, 30_000, 120_000]
const MOST_CRASHES = 50
const SENT_PREFS = 'zv.privacy.sent'

const post = (token: string, path: string, body: object, method = 'POST') =>
  askAccountService(token, path, { method, body }).then(
    () => true,
    () => false,
  )

export async function sendUsage(token: string, stopped: () => boolean): Promise<boolean> {
  if (!usageSummaryAllowed()) return false
  const summary = await api.ai.collectTelemetry().catch(() => null)
  if (!summary || stopped() || !usageSummaryAllowed()) return false
  return post(token, '/telemetry', { ...summary, consent: true })
}

/** How many were sent. The oldest first; what is beyond one request waits for the next run. */
export async function sendCrashes(token: string, stopped: () => boolean): Promise<number> {
  if (!crashReportsAllowed()) return 0
  const rows = await api.crash.unforwarded(MOST_CRASHES).catch(() => [])
  if (!rows.length || stopped() || !crashReportsAllowed()) return 0
  const crashes = rows.map(({ id: _, ...row }) => ({ ...row, platform: '' }))
  if (!(await post(token, '/crash', { crashes, consent: true }))) return 0
  await api.crash.markForwarded(rows.map(({ id }) => id)).catch(() => {})
  return rows.length
}

/** Tells the account which switches are on here, once for each change. */
export async function pushPrivacyPrefs(token: string, accountId: string | undefined, force: boolean): Promise<boolean> {
  if (!useCapabilitiesStore.getState().account_privacy) return false
  const prefs = { usageData: usageSummaryAllowed(), crashReports: crashReportsAllowed() }
  const text = JSON.stringify([accountId ?? token.slice(-12), prefs])
  if (!force && readStored(SENT_PREFS) === text) return true
  const accepted = await post(token, '/account/privacy', prefs, 'PUT')
  if (accepted) writeStored(SENT_PREFS, text)
  return accepted
}

function startReporting(token: string): () => void {
  let ended = false
  let running = false
  let lastSent = 0
  const stopped = () => ended
  const waiting = new Set<ReturnType<typeof setTimeout>>()
  const wait = (time: number) => new Promise<void>((done) => void waiting.add(setTimeout(done, time)))

  async function run() {
    if (running || ended || !(usageSummaryAllowed() || crashReportsAllowed())) return
    running = true
    try {
      for (const pause of [0, ...RETRIES]) {
        if (pause) await wait(pause)
        if (ended || !usageSummaryAllowed()) break
        if (await sendUsage(token, stopped)) {
          lastSent = Date.now()
          break
        }
      }
      if (!ended && (await sendCrashes(token, stopped))) lastSent = Date.now()
    } finally {
      running = false
    }
  }
  const onFocus = () => Date.now() - lastSent >= GAP_AT_FOCUS && void run()
  const push = (force: boolean) => void pushPrivacyPrefs(token, useAccountStore.getState().account?.id, force)

  const first = setTimeout(run, FIRST_RUN)
  const repeated = setInterval(run, EVERY)
  addEventListener('focus', onFocus)
  push(false)
  const ends = [
    useSharingSwitches.subscribe(() => push(true)),
    useCapabilitiesStore.subscribe((now, before) => now.account_privacy && !before.account_privacy && push(false)),
    useAccountStore.subscribe((now, before) => now.account?.id !== before.account?.id && push(false)),
  ]
  return () => {
    ended = true
    clearTimeout(first)
    clearInterval(repeated)
    for (const timer of waiting) clearTimeout(timer)
    removeEventListener('focus', onFocus)
    for (const end of ends) end()
  }
}

/** Begins with each sign-in and ends with it. */
export function reportWhileSignedIn(): () => void {
  let token: string | null = null
  let end: (() => void) | null = null
  const follow = () => {
    const { sessionToken } = useAccountStore.getState()
    if (sessionToken === token) return
    token = sessionToken
    end?.()
    end = token ? startReporting(token) : null
  }
  follow()
  const forget = useAccountStore.subscribe(follow)
  return () => {
    forget()
    end?.()
  }
}
