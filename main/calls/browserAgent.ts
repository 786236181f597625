import type { browserAgent } from '../../bridge/families/browserAgent.ts'
import { planFindingsDelivery } from '../web/agent/deliver.ts'
import { runBrowserAgent } from '../web/agent/drive.ts'
import { answerConsent, steerAgentRun, stopAgentRun } from '../web/agent/runs.ts'
import { listConsent, revokeConsent } from '../web/consent/consent.ts'
import type { Handlers } from './handlers.ts'

const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

export const handlers: Handlers<typeof browserAgent> = {
  start({ wcId, task, startUrl }) {
    if (!text(task)) throw new Error('Say first what Ombrix should do on this page.')
    return runBrowserAgent({ wcId: Number(wcId), task: text(task).slice(0, 4000), startUrl: text(startUrl) })
  },
  stop: stopAgentRun,
  steer: steerAgentRun,
  consent: (runId, granted, remember) => answerConsent(runId, { granted, remember }),
  deliver: planFindingsDelivery,
  listConsent,
  revokeConsent,
}
