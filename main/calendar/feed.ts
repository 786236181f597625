// Reads a published calendar. It comes from outside: its length is limited, and a process of its own makes sense of it, which is
// ended when that takes too long.
import { lookup } from 'node:dns/promises'
import { join, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { decodeCalendar } from '../../shared/ics/lines.ts'
import type { IcsParseResult } from '../../shared/ics/parse.ts'
import { isObject, type Result } from '../../shared/records/common.ts'
import { fetchOutside, isPublicAddress } from '../files/outside.ts'
import { platform } from '../platform/contract.ts'
import { REQUEST_MS, readText, reasonOf, refused, USER_AGENT } from './http.ts'

const PARSE_MS = 60_000
const NOT_A_FEED =
  'That URL returned a page, not a calendar feed. In Google use "Secret address in iCal format"; in Outlook use "Publish a calendar" and copy the ICS link.'

const addressOf = (raw: string): string => raw.trim().replace(/^webcal:\/\//i, 'https://')

/** null when the address can be used. */
export function feedUrlProblem(raw: string): string | null {
  const address = addressOf(raw)
  if (!URL.canParse(address)) return 'That does not look like a URL.'
  return /^https?:$/.test(new URL(address).protocol) ? null : 'A calendar feed must be an http(s) or webcal address.'
}

/** A calendar on the user's own network is theirs to name; no other one may lead there. */
async function reachOf(address: string): Promise<(address: string) => boolean> {
  const host = new URL(address).hostname.replace(/^\[|\]$/g, '')
  const found = await lookup(host, { all: true }).catch(() => [])
  return found.some((one) => !isPublicAddress(one.address)) ? () => true : isPublicAddress
}

/** The address itself is a secret, so no sentence and no log names it. */
export async function fetchFeed(raw: string): Promise<Result<{ text: string }>> {
  const problem = feedUrlProblem(raw)
  if (problem) return { ok: false, error: problem }
  try {
    const address = addressOf(raw)
    const signal = AbortSignal.timeout(REQUEST_MS)
    const answer = await fetchOutside(address, { headers: { 'User-Agent': USER_AGENT }, signal, mayReach: await reachOf(address) })
    if (answer.status < 200 || answer.status > 299) {
      answer.cancel()
      return { ok: false, error: refused({ status: answer.status, statusText: answer.statusText }) }
    }
    const text = decodeCalendar(await readText(answer.body))
    return /BEGIN:VCALENDAR/i.test(text) ? { ok: true, text } : { ok: false, error: NOT_A_FEED }
  } catch (error) {
    return { ok: false, error: reasonOf(error) }
  }
}

export function readFeed(text: string, from: number, to: number): Promise<IcsParseResult> {
  const here = fileURLToPath(import.meta.url)
  const script = join(here.slice(0, here.lastIndexOf(`${sep}core${sep}`)), 'worker', 'calendar.js')
  const worker = platform().workers.start(script, 'Calendar reader')
  return new Promise((done, fail) => {
    const late = setTimeout(() => {
      worker.stop()
      fail(new Error('This calendar takes too long to be read.'))
    }, PARSE_MS)
    worker.onMessage((answer) => {
      clearTimeout(late)
      if (isObject(answer)) done(answer as unknown as IcsParseResult)
    })
    worker.onExit(() => {
      clearTimeout(late)
      fail(new Error('This calendar could not be read to its end.'))
    })
    worker.post({ text, from, to })
  })
}
