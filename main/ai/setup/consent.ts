// The question whether one request may leave the computer, put to the window in front.
import { AsyncLocalStorage } from 'node:async_hooks'
import { randomUUID } from 'node:crypto'
import { localAi } from '../../../bridge/families/localAi.ts'
import type { LocalAiConsentRequest } from '../../../shared/ai/events.ts'
import { tellWindow } from '../../calls/events.ts'
import { platform } from '../../platform/contract.ts'

const CONSENT_TIMEOUT_MS = 120_000
const waiting = new Map<string, (allow: boolean) => void>()

const alone = new AsyncLocalStorage<true>()
/** For work that nobody started just now: no question appears, and what would have needed one is refused. */
export const withNobodyAsked = <T>(work: () => T): T => alone.run(true, work)

/** No answer within two minutes is a no, and so is a missing window. */
export async function askRendererForConsent(request: LocalAiConsentRequest): Promise<boolean> {
  if (alone.getStore()) return false
  const { windows } = platform()
  const window = windows.focused() ?? windows.all().find(({ gone }) => !gone)
  if (!window || window.gone) return false
  const id = randomUUID()
  return new Promise((answer) => {
    const settle = (allow: boolean) => {
      waiting.delete(id)
      clearTimeout(timer)
      answer(allow)
    }
    const timer = setTimeout(settle, CONSENT_TIMEOUT_MS, false)
    timer.unref()
    waiting.set(id, settle)
    tellWindow(window, localAi.onConsentRequest, { ...request, id })
  })
}

/** Only exactly true is a yes. */
export function replyToConsent(id: unknown, allow: unknown): { ok: true } {
  waiting.get(String(id))?.(allow === true)
  return { ok: true }
}
