// Reads the rest of the mailbox little by little, so that search reaches old mail without the user opening it.
import type { MailSyncProgress } from '../../shared/records/mail.ts'
import { getAccountKey, getFull, type MailConfig } from './account.ts'
import { announceNewMail } from './announce.ts'
import { backfillBodies, ingestOlderPage, scopeOf } from './ingest.ts'
import { fileWaitingCopies } from './sentCopies.ts'
import { getMailSyncState, mailStoreStats, NOTHING_STORED, setMailSyncState } from './store.ts'

const PAGES = 2
const BODIES = 8
export const SWEEP_MS = 90_000
/** While older mail is missing; the core has time for others in between. */
const NEXT_MS = 2000
const LONGEST_WAIT_MS = 15 * 60_000

/** Answers whether older mail is still missing. */
export async function sweepOnce(config: MailConfig): Promise<boolean> {
  const scope = scopeOf(config)
  let listed: number[] = []
  let lacking = 0
  for (let page = 0; page < PAGES; page++) {
    const found = await ingestOlderPage(config)
    listed = found.uids
    lacking = found.lacking
    // Mail that came since the last look is among the newest.
    if (page === 0) announceNewMail(found, config)
    if (!lacking) break
  }
  setMailSyncState({ ...scope, headersComplete: lacking === 0 })
  await fileWaitingCopies(config).catch((error) => console.warn(`[mail] sent messages still wait to be filed: ${error.message}`))
  const { stored, remaining } = await backfillBodies(config, { budget: BODIES, listed })
  return lacking > 0 || (stored > 0 && remaining > 0)
}

let running = false
let refused = false
let failures = 0
/** The account whose sign-in was refused: another one, or a new password, is tried again. */
export function forgetFailures(): void {
  refused = false
  failures = 0
}

/** One guarded step. The answer is how long to wait for the next one. */
export async function sweepMail(): Promise<number> {
  if (running || refused) return SWEEP_MS
  const config = await getFull()
  if (!config) return SWEEP_MS
  running = true
  try {
    const more = await sweepOnce(config)
    failures = 0
    return more ? NEXT_MS : SWEEP_MS
  } catch (error) {
    refused = Boolean((error as { authenticationFailed?: boolean }).authenticationFailed)
    failures++
    console.warn(`[mail] the mailbox could not be read: ${error instanceof Error ? error.message : error}`)
    return Math.min(LONGEST_WAIT_MS, SWEEP_MS * 2 ** failures)
  } finally {
    running = false
  }
}

export function mailSyncProgress(): MailSyncProgress {
  const accountKey = getAccountKey()
  const backedOff = refused || failures > 0
  if (!accountKey) return { connected: false, ...NOTHING_STORED, headersComplete: false, backedOff }
  const { headersComplete } = getMailSyncState({ accountKey })
  return { connected: true, ...mailStoreStats({ accountKey }), headersComplete, backedOff }
}
