// Reads the rest of the mailbox little by little, so that search reaches old mail without the user opening it.
import type { MailSyncProgress } from '../../shared/records/mail.ts'
import { accountName, getFull, getPublic, type MailConfig } from './account.ts'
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
/** Of the account that failed last: another one, which a change of the organisation brings, is none the worse for it. */
let trouble = { account: '', refused: false, failures: 0 }
/** A new password is tried again. */
export function forgetFailures(): void {
  trouble = { account: '', refused: false, failures: 0 }
}
/** The server has just answered. True when older mail waits for that: after a failure the next look would come minutes later. */
export function isWaitingForServer(config: MailConfig): boolean {
  const hadTrouble = troubleOf(accountName(config)).failures > 0
  if (hadTrouble) forgetFailures()
  return hadTrouble || !getMailSyncState(scopeOf(config)).headersComplete
}
const troubleOf = (account: string) => (trouble.account === account ? trouble : { account, refused: false, failures: 0 })

/** One guarded step. The answer is how long to wait for the next one. */
export async function sweepMail(): Promise<number> {
  const config = running ? null : await getFull()
  if (running || !config) return SWEEP_MS
  const account = accountName(config)
  const { refused, failures } = troubleOf(account)
  if (refused) return SWEEP_MS
  running = true
  try {
    const more = await sweepOnce(config)
    forgetFailures()
    return more ? NEXT_MS : SWEEP_MS
  } catch (error) {
    const isRefused = Boolean((error as { authenticationFailed?: boolean }).authenticationFailed)
    trouble = { account, refused: isRefused, failures: failures + 1 }
    console.warn(`[mail] the mailbox could not be read: ${error instanceof Error ? error.message : error}`)
    return Math.min(LONGEST_WAIT_MS, SWEEP_MS * 2 ** (failures + 1))
  } finally {
    running = false
  }
}

export function mailSyncProgress(): MailSyncProgress {
  const account = getPublic()
  const { refused, failures } = account.configured ? troubleOf(accountName(account)) : trouble
  const backedOff = refused || failures > 0
  if (!account.configured) return { connected: false, ...NOTHING_STORED, headersComplete: false, backedOff }
  const accountKey = account.user
  const { headersComplete } = getMailSyncState({ accountKey })
  return { connected: true, ...mailStoreStats({ accountKey }), headersComplete, backedOff }
}
