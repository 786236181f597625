import { setTimeout as pause } from 'node:timers/promises'
import type { mail } from '../../bridge/families/mail.ts'
import { decodeCalendar } from '../../shared/ics/lines.ts'
import { isCategoryName } from '../../shared/mail/folders.ts'
import { isObject, type Result } from '../../shared/records/common.ts'
import type {
  InboxItem,
  InboxPage,
  MailPart,
  MeetingInMail,
  OutgoingMail,
  StoredMail,
  TrailEntry,
  Unsubscribe,
} from '../../shared/records/mail.ts'
import { getClient } from '../ai/runtime/index.ts'
import { readCalendarFile } from '../calendar/calendarFile.ts'
import { getActiveOrgId } from '../db/session.ts'
import { setMailSearchCache } from '../knowledge/search/index.ts'
import * as account from '../mail/account.ts'
import { announceNewMail } from '../mail/announce.ts'
import { openAttachment, readAttachedLetter, readAttachment, readChoice, saveAttachment } from '../mail/attachments.ts'
import { resetConnection, testConnection } from '../mail/connection.ts'
import { conversationsOf, withoutDoubles } from '../mail/conversations.ts'
import { forgetLetter, holdLetters, orgOfKept, releaseLetters } from '../mail/heldLetters.ts'
import {
  archiveMessage,
  createMailbox,
  getMessage,
  junkMessage,
  listInbox,
  listMailboxes,
  markSeen,
  moveMessage,
  trashMessage,
} from '../mail/imap.ts'
import { backfillBodies, fetchTexts, ingestHeaderPage, scopeOf, snippetOf, withSnippet } from '../mail/ingest.ts'
import { bringBack, forgetPlaces, readMoved, takeOut } from '../mail/moved.ts'
import { countInbox, listPart } from '../mail/parts.ts'
import { toMessage } from '../mail/reading.ts'
import { resetToneCache, suggestReply } from '../mail/replies.ts'
import { searchStoredMail, storedThread } from '../mail/search.ts'
import { outcomeOf, sendFrom } from '../mail/sendOnce.ts'
import { getStoredAttachments, listStoredInbox, noteSeen } from '../mail/store.ts'
import { forgetFailures, isWaitingForServer, mailSyncProgress } from '../mail/sweep.ts'
import { sweepSoon } from '../mail/sync.start.ts'
import { liveTriageDeps, TRIAGE_BATCH, triageInbox } from '../mail/triage.ts'
import type { Handlers } from './handlers.ts'
import { asText, asTexts } from './readArguments.ts'

const NO_ACCOUNT = { ok: false, error: 'No mail account connected.' } as const
const failure = (error: unknown) => ({ ok: false, error: error instanceof Error ? error.message : String(error) }) as const

/** What every operation on the mailbox has in common. */
async function withAccount<T extends { ok: boolean }>(run: (config: account.MailConfig) => Promise<T>) {
  try {
    const config = await account.getFull()
    return config ? await run(config) : NO_ACCOUNT
  } catch (error) {
    return failure(error)
  }
}
const done = (work: (config: account.MailConfig) => Promise<unknown>): Promise<Result> =>
  withAccount(async (config) => {
    await work(config)
    return { ok: true }
  })

/** Another account, or none: nothing of the old one is used any more. */
function accountChanged(): void {
  resetConnection()
  resetToneCache()
  forgetFailures()
  forgetPlaces()
  setMailSearchCache([])
}

const MOST_OF_A_PART = 1000
const FETCH_AFTER_MS = 500
function readPart(value: unknown): MailPart {
  const given = isObject(value) ? value : {}
  if (typeof given.tagId === 'string') return { tagId: given.tagId }
  return isObject(given.rules) ? { rules: given.rules } : { unsorted: true }
}

async function listPage(config: account.MailConfig, limit: unknown, beforeUid: unknown): Promise<Result<InboxPage>> {
  const before = typeof beforeUid === 'number' ? beforeUid : undefined
  const orgId = getActiveOrgId()
  const listing = await listInbox(config, { limit: typeof limit === 'number' ? limit : undefined, beforeUid: before })
  try {
    ingestHeaderPage(listing, config)
    if (isWaitingForServer(config)) sweepSoon()
  } catch (error) {
    console.error('[mail] a page could not be stored:', error)
  }
  const { uids, unseen, hasMore, nextCursor, total } = listing
  const items = listing.items.map((item) => withSnippet(item, config))
  if (before === undefined) {
    announceNewMail(listing, config)
    const found = items.map((item) => ({ ...item, snippet: item.snippet ?? '' }))
    setMailSearchCache(found, orgId)
    backfillBodies(config, { listed: uids }).catch((error) => console.warn('[mail] texts could not be fetched:', error))
  }
  return { ok: true, items, hasMore, nextCursor, total, unread: unseen.length }
}

function toListed(message: StoredMail): InboxItem {
  const { uid, fromName, fromAddress, subject, date, seen, flagged, hasAttachments } = message
  const { messageId, inReplyTo, references, unsubscribe, oneClickUnsubscribe, bodyText, away } = message
  const listed = { uid, fromName, fromAddress, subject, date, seen, flagged, hasAttachments, snippet: snippetOf(bodyText) }
  return { ...listed, messageId, inReplyTo, references, unsubscribe, oneClickUnsubscribe, ...(away && { away }) }
}

/** What the window has asked the server for itself goes first. */
async function fetchSoon(uids: readonly number[]): Promise<void> {
  await pause(FETCH_AFTER_MS)
  const config = await account.getFull()
  if (config) await fetchTexts(config, uids)
}

const addresses = (value: unknown): string[] => asTexts(value).flatMap((one) => one.trim() || [])
const readTrail = (value: unknown): TrailEntry[] | undefined =>
  Array.isArray(value)
    ? value.flatMap((one) =>
        isObject(one) && typeof one.body === 'string'
          ? { from: asText(one.from), body: one.body, ...(typeof one.date === 'number' && { date: one.date }) }
          : [],
      )
    : undefined

function readMeeting(value: unknown): MeetingInMail | undefined {
  if (!isObject(value) || typeof value.startMs !== 'number' || typeof value.durationMin !== 'number') return undefined
  const { startMs, durationMin } = value
  const words = {
    uid: asText(value.uid),
    title: asText(value.title),
    description: asText(value.description),
    location: asText(value.location),
  }
  const number = (given: unknown) => (typeof given === 'number' ? given : undefined)
  const recurrence = asText(value.recurrence) || undefined
  const flags = { andLater: value.andLater === true, cancelled: value.cancelled === true }
  return { ...words, startMs, durationMin, recurrence, occurrence: number(value.occurrence), sequence: number(value.sequence), ...flags }
}

const readLetter = (draft: Partial<Record<keyof OutgoingMail, unknown>>): OutgoingMail => ({
  id: asText(draft.id) || undefined,
  to: addresses(draft.to),
  cc: addresses(draft.cc),
  bcc: addresses(draft.bcc),
  subject: asText(draft.subject),
  text: asText(draft.text),
  inReplyTo: asText(draft.inReplyTo) || undefined,
  references: asTexts(draft.references),
  meeting: readMeeting(draft.meeting),
})

export const handlers: Handlers<typeof mail> = {
  // ── the account ────────────────────────────────────────────────────────────
  getAccount: account.getPublic,
  testAccount: (config) => testConnection(account.readDraft(config)),
  async saveAccount(draft) {
    const config = account.readDraft(draft)
    const tested = await testConnection(config)
    if (!tested.ok) return tested
    try {
      await account.saveMailAccount(config)
    } catch (error) {
      return failure(error)
    }
    accountChanged()
    sweepSoon()
    return { ok: true, account: account.getPublic() }
  },
  clearAccount() {
    account.clear()
    accountChanged()
    return { ok: true }
  },

  // ── the mailbox ────────────────────────────────────────────────────────────
  list: (limit, beforeUid) => withAccount((config) => listPage(config, limit, beforeUid)),
  listStored(limit, beforeUid) {
    const accountKey = account.getAccountKey()
    if (!accountKey) return NO_ACCOUNT
    const beforeOrNot = typeof beforeUid === 'number' ? beforeUid : undefined
    const { messages, hasMore, total } = listStoredInbox({ accountKey, limit: Number(limit) || undefined, beforeUid: beforeOrNot })
    const items = messages.map(toListed).sort((a, b) => b.date - a.date)
    return { ok: true, items, hasMore, nextCursor: messages.at(-1)?.uid ?? null, total }
  },
  async overview() {
    const accountKey = account.getAccountKey()
    return countInbox({ accountKey: accountKey ?? '' })
  },
  async listPart(part, limit) {
    const accountKey = account.getAccountKey()
    if (!accountKey) return NO_ACCOUNT
    const most = Math.min(MOST_OF_A_PART, Math.max(1, Math.floor(Number(limit)) || 40))
    const { messages, ...counts } = await listPart(readPart(part), most, { accountKey })
    return { ok: true, ...counts, items: messages.map(toListed) }
  },
  get: (uid) =>
    withAccount(async (config) => {
      const message = await getMessage(config, uid)
      if (message) return { ok: true as const, message }
      const moved = await readMoved(config, uid)
      if (!moved) return { ok: false as const, error: 'This message is no longer on the mail server.' }
      return { ok: true as const, message: { ...toMessage(uid, moved.mail), folder: moved.folder } }
    }),
  openAttachment: (file) => done((config) => openAttachment(config, readChoice(file))),
  readLetter: (file) => withAccount(async (config) => ({ ok: true as const, message: await readAttachedLetter(config, readChoice(file)) })),
  readCalendarFile: (file) =>
    withAccount(async (config) => readCalendarFile(decodeCalendar(await readAttachment(config, readChoice(file))))),
  saveAttachment: (file) => withAccount(async (config) => ({ ok: true as const, saved: await saveAttachment(config, readChoice(file)) })),
  markSeen: (uid) =>
    done(async (config) => {
      await markSeen(config, uid)
      noteSeen(uid, scopeOf(config))
    }),
  archive: (uid) => done((config) => takeOut(config, uid, archiveMessage)),
  trash: (uid) => done((config) => takeOut(config, uid, trashMessage)),
  spam: (uid) => done((config) => takeOut(config, uid, junkMessage)),
  move: (uid, target) => done((config) => takeOut(config, uid, () => moveMessage(config, uid, target))),
  bringBack: (uid) => withAccount(async (config) => ({ ok: true as const, uid: await bringBack(config, uid) })),
  createCategory: (path) =>
    withAccount(async (config) =>
      isCategoryName(path)
        ? { ok: true as const, ...(await createMailbox(config, path)) }
        : { ok: false as const, error: `"${path}" is not a category name this can create.` },
    ),

  // ── the copy on this computer ──────────────────────────────────────────────
  searchStored(query, filter, options) {
    const accountKey = account.getAccountKey()
    if (!accountKey) return NO_ACCOUNT
    const hits = searchStoredMail(query, { accountKey, filter, limit: options?.limit ?? 60, beforeDate: options?.beforeDate })
    const items = hits.map(({ message }) => toListed(message))
    return { ok: true, items: withoutDoubles(items), coverage: mailSyncProgress() }
  },
  conversations(uids) {
    const accountKey = account.getAccountKey()
    if (!accountKey) return NO_ACCOUNT
    const asked = (Array.isArray(uids) ? uids : []).filter(Number.isSafeInteger)
    return { ok: true, items: conversationsOf(asked, { accountKey }).map(toListed) }
  },
  storedThread(request) {
    const accountKey = asText(request.accountKey).trim() || account.getAccountKey()
    if (!accountKey) return NO_ACCOUNT
    const uids = Array.isArray(request.uids) ? request.uids.filter(Number.isSafeInteger) : []
    const found = storedThread({
      accountKey,
      uids,
      mode: request.mode === 'thread' ? 'thread' : 'one',
      rootMessageId: asText(request.rootMessageId) || undefined,
    })
    const lacking = found.filter(({ bodyText, away }) => bodyText === null && !away).map(({ uid }) => uid)
    if (lacking.length && accountKey === account.getAccountKey()) {
      fetchSoon(lacking).catch((error) => console.warn('[mail] what was found could not be fetched:', error))
    }
    const messages = found.map(({ uid, fromName, fromAddress, toText, subject, date, seen, hasAttachments, bodyText }) => ({
      ...{ uid, fromName, fromAddress, toText, subject, date, seen, hasAttachments, bodyText },
      attachments: getStoredAttachments(uid, { accountKey }).map(({ filename, contentType, sizeBytes }) => ({
        filename,
        contentType,
        sizeBytes,
      })),
    }))
    return { ok: true, messages }
  },

  // ── sorting and writing ────────────────────────────────────────────────────
  triage: (limit) =>
    withAccount(async (config) => {
      if (!getClient()) return { ok: false, error: 'Sorting needs an AI key. Add one in Settings → AI.' } as const
      const most = Math.min(TRIAGE_BATCH, Math.max(1, Math.floor(Number(limit ?? TRIAGE_BATCH)) || TRIAGE_BATCH))
      const [{ items }, folders] = await Promise.all([listInbox(config, { limit: most }), listMailboxes(config)])
      const messages = items.map((item) => ({ ...item, hasUnsubscribe: item.unsubscribe !== null }))
      const categories = folders.flatMap(({ path, reserved }) => (reserved ? [] : [path]))
      const targets = items.flatMap(({ uid, unsubscribe }): [number, Unsubscribe][] => (unsubscribe ? [[uid, unsubscribe]] : []))
      const mails = Object.fromEntries(
        items.map(({ uid, subject, fromName, fromAddress }) => [uid, { subject, from: fromName || fromAddress }]),
      )
      const plan = await triageInbox(messages, categories, liveTriageDeps())
      return { ...plan, unsubTargets: Object.fromEntries(targets), mails }
    }).then((answer) => ('plan' in answer ? answer : { ...answer, plan: { suggestions: [], newCategories: [], rejected: [] } })),
  async send(draft) {
    const letter = readLetter(draft)
    const keptBy = orgOfKept(letter.id)
    const answer = await sendFrom(letter, keptBy).catch(failure)
    if (!letter.id || keptBy === undefined) return answer
    // Without a mailbox it is kept as well: it goes once one is connected.
    if (!answer.ok && 'isUnreached' in answer) return answer.error === NO_ACCOUNT.error ? answer : { ...answer, waits: true }
    forgetLetter(letter.id)
    return answer
  },
  outcomeOf,
  holdLetters: (id, letters, ms) => holdLetters(id, ms, (Array.isArray(letters) ? letters : []).filter(isObject).map(readLetter), sendFrom),
  releaseLetters,
  suggestReply: (incoming, trail) =>
    withAccount((config) =>
      suggestReply(
        config,
        { subject: asText(incoming.subject), from: asText(incoming.from), body: asText(incoming.body) },
        readTrail(trail),
      ),
    ),
}
