// Files what the server tells in the copy on this computer: headers, whole messages and the words of their attachments.
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { InboxItem } from '../../shared/records/mail.ts'
import { extractTextFromBuffer } from '../knowledge/files/index.ts'
import type { MailConfig } from './account.ts'
import { INBOX, type Listing, listChosen, readMessage } from './imap.ts'
import { isLetter, parseMail } from './reading.ts'
import {
  getStoredMail,
  keepMailboxOf,
  type MailboxScope,
  mailLacking,
  mailMissingBodies,
  noteInbox,
  upsertMailAttachments,
  upsertMailBody,
  upsertMailHeaders,
} from './store.ts'

const MOST_BYTES = 12 * 1024 * 1024
const BODY_BUDGET = 12
const PAGE = 60
const SLICE = 2000

export const scopeOf = ({ user }: MailConfig): MailboxScope => ({ accountKey: user })

export function ingestHeaderPage(listing: Listing, config: MailConfig): void {
  const scope = scopeOf(config)
  if (listing.uidValidity) keepMailboxOf(listing.uidValidity, scope)
  upsertMailHeaders(listing.items, scope)
  noteChanges(listing, scope).catch((error) => console.error('[mail] changes of the inbox could not be stored:', error))
}

let noting = 0
let noted = ''
/** In slices, since a large mailbox would hold up the core; and only when something is different. */
async function noteChanges({ uids, unseen, flagged, uidValidity }: Listing, scope: MailboxScope): Promise<void> {
  const own = ++noting
  const state = JSON.stringify([scope.accountKey, uidValidity, uids, unseen, flagged])
  if (state === noted) return
  noted = ''
  const sorted = [...uids].sort((a, b) => a - b)
  for (let at = 0; at <= sorted.length; at += SLICE) {
    noteInbox({ uids, unseen, flagged }, scope, sorted[at - 1], sorted[at + SLICE - 1])
    await nextTurn()
    // A newer listing knows better.
    if (own !== noting) return
  }
  noted = state
}

async function lettersWords(content: Uint8Array): Promise<string | null> {
  const mail = await parseMail(content).catch(() => null)
  return mail && [mail.subject, `${mail.fromName} ${mail.fromAddress}`, mail.text].join('\n')
}

async function wordsOf(content: Uint8Array, filename: string, contentType: string): Promise<string | null> {
  if (!content.length || content.length > MOST_BYTES) return null
  if (isLetter({ filename, contentType })) return lettersWords(content)
  const ext = /\.([A-Za-z0-9]+)$/.exec(filename)?.[1] ?? ''
  return extractTextFromBuffer(content, ext.toLowerCase(), contentType).catch(() => null)
}

/** False when the server no longer has it. */
export async function ingestMessage(config: MailConfig, uid: number): Promise<boolean> {
  const mail = await readMessage(config, { folder: INBOX, uid }, true)
  if (!mail) return false
  const scope = scopeOf(config)
  const attachments: Parameters<typeof upsertMailAttachments>[1][number][] = []
  for (const { filename, contentType, size, content } of mail.attachments) {
    const textContent = await wordsOf(content ?? new Uint8Array(), filename, contentType)
    attachments.push({ filename, contentType, sizeBytes: size, textContent })
  }
  const { fromName, fromAddress, subject, date, messageId, text, to, inReplyTo, references } = mail
  upsertMailHeaders([{ uid, fromName, fromAddress, subject, date, messageId, hasAttachments: attachments.length > 0 }], scope)
  if (attachments.length) upsertMailAttachments(uid, attachments, scope)
  upsertMailBody(uid, { text, toText: to, inReplyTo, references }, scope)
  return true
}

const TRIED_AGAIN_MS = 60_000
const tried = new Set<string>()
/** Of letters that somebody looks at: their turn would come after thousands of others. */
export async function fetchTexts(config: MailConfig, uids: readonly number[]): Promise<void> {
  for (const uid of uids) {
    const name = `${config.host} ${config.user} ${uid}`
    if (tried.has(name)) continue
    tried.add(name)
    setTimeout(() => tried.delete(name), TRIED_AGAIN_MS).unref()
    await ingestMessage(config, uid).catch((error) => console.warn('[mail] a message could not be fetched:', error))
  }
}

/** `listed` are the numbers that the server still has: others would be asked for again and again. */
export async function backfillBodies(
  config: MailConfig,
  { budget = BODY_BUDGET, listed }: { budget?: number; listed?: readonly number[] } = {},
): Promise<{ attempted: number; stored: number; remaining: number }> {
  const scope = scopeOf(config)
  const queue = mailMissingBodies({ ...scope, limit: budget, among: listed })
  let stored = 0
  for (const { uid } of queue) {
    try {
      if (await ingestMessage(config, uid)) stored++
    } catch (error) {
      console.warn(`[mail] a message could not be fetched: ${error instanceof Error ? error.message : error}`)
    }
  }
  return { attempted: queue.length, stored, remaining: mailMissingBodies({ ...scope, limit: 1, among: listed }).length }
}

/** The newest messages of the server that are not stored here, whether older than all others or missed during a holiday. */
export async function ingestOlderPage(
  config: MailConfig,
  { limit = PAGE }: { limit?: number } = {},
): Promise<Listing & { lacking: number }> {
  const scope = scopeOf(config)
  let lacking = 0
  const page = await listChosen(config, (all, uidValidity) => {
    keepMailboxOf(uidValidity, scope)
    const missing = mailLacking(all, scope).sort((a, b) => a - b)
    lacking = Math.max(0, missing.length - limit)
    return { uids: missing.slice(-limit), hasMore: lacking > 0, nextCursor: null }
  })
  upsertMailHeaders(page.items, scope)
  await noteChanges(page, scope)
  return { ...page, lacking }
}

/** Listings show the beginning of what has been fetched. */
export function withSnippet(item: InboxItem, config: MailConfig): InboxItem {
  const body = getStoredMail(item.uid, scopeOf(config))?.bodyText
  return body ? { ...item, snippet: snippetOf(body) } : item
}
export const snippetOf = (body: string | null): string => (body ?? '').replace(/\s+/g, ' ').trim().slice(0, 180)
