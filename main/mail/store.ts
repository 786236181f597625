// The copy of the inbox on this computer: headers, texts, attachments and their words. It never talks to a server, and keeps
// messages that were moved away there.
import { parseTextList } from '../../shared/records/common.ts'
import type { InboxItem, StoredAttachment, StoredMail, Unsubscribe } from '../../shared/records/mail.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'

export interface MailboxScope {
  accountKey: string
  mailbox?: string
}
export const accountKeyOf = (user: string): string => user.trim().toLowerCase()
export const placeOf = ({ accountKey, mailbox }: MailboxScope): [string, string] => [accountKeyOf(accountKey), mailbox ?? 'INBOX']
export const clamp = (value: number | undefined, otherwise: number, most: number): number =>
  Math.min(most, Math.max(1, Math.floor(value ?? otherwise) || 1))

interface MailRow {
  number: number
  uid: number
  account_key: string
  mailbox: string
  message_id: string | null
  from_name: string
  from_address: string
  to_text: string
  subject: string
  date: number
  seen: number
  flagged: number
  has_attachments: number
  body_text: string | null
  in_reply_to: string | null
  refs: string | null
  headers_at: number
  body_at: number | null
  unsubscribe_kind: string | null
  unsubscribe_target: string | null
  one_click_unsub: number
}

function toMail(row: MailRow): StoredMail {
  const { unsubscribe_kind: kind, unsubscribe_target: target } = row
  return {
    uid: row.uid,
    accountKey: row.account_key,
    mailbox: row.mailbox,
    messageId: row.message_id,
    fromName: row.from_name,
    fromAddress: row.from_address,
    toText: row.to_text,
    subject: row.subject,
    date: row.date,
    seen: row.seen === 1,
    flagged: row.flagged === 1,
    hasAttachments: row.has_attachments === 1,
    bodyText: row.body_text,
    headersAt: row.headers_at,
    bodyAt: row.body_at,
    unsubscribe: kind && target ? { kind: kind === 'http' ? 'http' : 'mailto', target } : null,
    oneClickUnsubscribe: row.one_click_unsub === 1,
    inReplyTo: row.in_reply_to,
    references: parseTextList(row.refs),
    away: row.headers_at === 0,
  }
}
/** Messages by a condition; the texts come from this folder alone. */
export const selectMail = (rest: string, ...values: unknown[]): StoredMail[] =>
  sql<unknown[], MailRow>(`SELECT * FROM mail_messages ${rest}`)
    .all(...values)
    .map(toMail)

// ── the full-text index ──────────────────────────────────────────────────────
const IN_PLACE = 'WHERE account_key = ? AND mailbox = ?'

/** Its row has the number of the message's row: found by anything else, the whole index would be read each time. */
export function reindexStoredMail(uid: number, scope: MailboxScope): void {
  const place = placeOf(scope)
  const row = sql<unknown[], MailRow>(`SELECT * FROM mail_messages ${IN_PLACE} AND uid = ?`).get(...place, uid)
  if (!row) return
  const attachments = getStoredAttachments(uid, scope).map(({ filename, textContent }) => `${filename} ${textContent ?? ''}`)
  sql('DELETE FROM mail_fts WHERE rowid = ?').run(row.number)
  sql('INSERT INTO mail_fts (rowid, rowkey, subject, sender, body, attachments) VALUES (?, ?, ?, ?, ?, ?)').run(
    row.number,
    [...place, uid].join('\0'),
    row.subject,
    `${row.from_name} ${row.from_address}`,
    row.body_text ?? '',
    attachments.join('\n'),
  )
}

// ── writers ──────────────────────────────────────────────────────────────────
export type HeaderItem = Pick<InboxItem, 'uid'> & Partial<Omit<InboxItem, 'unsubscribe'>> & { unsubscribe?: Unsubscribe | null }
const flag = (value: boolean | undefined): number | null => (value === undefined ? null : Number(value))

export function upsertMailHeaders(items: readonly HeaderItem[], scope: MailboxScope): number {
  if (!items.length) return 0
  const [accountKey, mailbox] = placeOf(scope)
  const now = Date.now()
  // What a whole message does not say stays as the last listing found it.
  const write = sql<[object]>(`
    INSERT INTO mail_messages (account_key, mailbox, uid, message_id, from_name, from_address, subject, date, has_attachments, headers_at,
      unsubscribe_kind, unsubscribe_target, in_reply_to, refs, seen, flagged, one_click_unsub)
    VALUES (@accountKey, @mailbox, @uid, @messageId, @fromName, @fromAddress, @subject, @date, @hasAttachments, @now,
      @unsubscribeKind, @unsubscribeTarget, @inReplyTo, @refs, COALESCE(@seen, 0), COALESCE(@flagged, 0), COALESCE(@oneClick, 0))
    ON CONFLICT (account_key, mailbox, uid) DO UPDATE SET
      message_id = COALESCE(excluded.message_id, message_id),
      unsubscribe_kind = COALESCE(excluded.unsubscribe_kind, unsubscribe_kind),
      unsubscribe_target = COALESCE(excluded.unsubscribe_target, unsubscribe_target),
      in_reply_to = COALESCE(excluded.in_reply_to, in_reply_to), refs = COALESCE(excluded.refs, refs),
      from_name = excluded.from_name, from_address = excluded.from_address, subject = excluded.subject, date = excluded.date,
      has_attachments = excluded.has_attachments, headers_at = excluded.headers_at,
      seen = COALESCE(@seen, seen), flagged = COALESCE(@flagged, flagged), one_click_unsub = COALESCE(@oneClick, one_click_unsub)`)
  inTransaction(() => {
    for (const item of items) {
      write.run({
        accountKey,
        mailbox,
        uid: item.uid,
        messageId: item.messageId ?? null,
        fromName: item.fromName ?? '',
        fromAddress: item.fromAddress ?? '',
        subject: item.subject ?? '',
        date: item.date ?? 0,
        hasAttachments: Number(item.hasAttachments ?? false),
        now,
        unsubscribeKind: item.unsubscribe?.kind ?? null,
        unsubscribeTarget: item.unsubscribe?.target ?? null,
        inReplyTo: item.inReplyTo ?? null,
        refs: item.references?.length ? JSON.stringify(item.references) : null,
        seen: flag(item.seen),
        flagged: flag(item.flagged),
        oneClick: flag(item.oneClickUnsubscribe),
      })
      reindexStoredMail(item.uid, scope)
    }
  })
  return items.length
}

export interface StoredBody {
  text: string
  toText?: string
  inReplyTo?: string | null
  references?: readonly string[]
}
export function upsertMailBody(uid: number, { text, toText, inReplyTo, references }: StoredBody, scope: MailboxScope): void {
  const refs = references?.length ? JSON.stringify(references) : null
  inTransaction(() => {
    sql(
      `UPDATE mail_messages SET body_text = ?, to_text = COALESCE(?, to_text), in_reply_to = ?, refs = ?, body_at = ? ${IN_PLACE} AND uid = ?`,
    ).run(text, toText ?? null, inReplyTo ?? null, refs, Date.now(), ...placeOf(scope), uid)
    reindexStoredMail(uid, scope)
  })
}

export interface AttachmentDraft {
  filename?: string
  contentType?: string
  sizeBytes?: number
  textContent?: string | null
}
export function upsertMailAttachments(uid: number, attachments: readonly AttachmentDraft[], scope: MailboxScope): void {
  const place = placeOf(scope)
  const write = sql(`
    INSERT INTO mail_attachments (account_key, mailbox, uid, filename, content_type, size_bytes, text_content, extracted_at)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?)
    ON CONFLICT (account_key, mailbox, uid, filename) DO UPDATE SET content_type = excluded.content_type, size_bytes = excluded.size_bytes,
      text_content = COALESCE(excluded.text_content, text_content), extracted_at = COALESCE(excluded.extracted_at, extracted_at)`)
  inTransaction(() => {
    for (const { filename, contentType, sizeBytes, textContent } of attachments) {
      const text = textContent ?? null
      write.run(...place, uid, filename || 'attachment', contentType ?? '', sizeBytes ?? 0, text, text === null ? null : Date.now())
    }
    reindexStoredMail(uid, scope)
  })
}

// ── the state of a mailbox ───────────────────────────────────────────────────
export function getMailSyncState(scope: MailboxScope): { headersComplete: boolean; lastSweptAt: number } {
  const row = sql<string[], { complete: number; at: number }>(
    `SELECT headers_complete AS complete, last_swept_at AS at FROM mail_sync_state ${IN_PLACE}`,
  ).get(...placeOf(scope))
  return { headersComplete: row?.complete === 1, lastSweptAt: row?.at ?? 0 }
}

export function setMailSyncState({ headersComplete, ...scope }: MailboxScope & { headersComplete?: boolean }): void {
  const complete = flag(headersComplete)
  sql(`
    INSERT INTO mail_sync_state (account_key, mailbox, last_swept_at, headers_complete) VALUES (?, ?, ?, COALESCE(?, 0))
    ON CONFLICT (account_key, mailbox) DO UPDATE SET last_swept_at = excluded.last_swept_at, headers_complete = COALESCE(?, headers_complete)
  `).run(...placeOf(scope), Date.now(), complete, complete)
}

/** The numbers of messages in the inbox, and of those that are unread and flagged. */
export interface InboxState {
  uids: readonly number[]
  unseen: readonly number[]
  flagged: readonly number[]
}
/**
 * What the server says of its inbox: messages are read, flagged and taken away on other devices as well. What left has no headers
 * there any more, hence `headers_at` 0, and counts as read. Only numbers above `after` and up to `upTo` are looked at.
 */
export function noteInbox(state: InboxState, scope: MailboxScope, after = 0, upTo = Number.MAX_SAFE_INTEGER): void {
  const [uids, unseen, flagged] = [state.uids, state.unseen, state.flagged].map((list) =>
    JSON.stringify(list.filter((uid) => uid > after && uid <= upTo)),
  )
  sql(`
    WITH now AS (
      SELECT number, uid IN (SELECT value FROM json_each(?)) AS here, uid NOT IN (SELECT value FROM json_each(?)) AS seen,
        uid IN (SELECT value FROM json_each(?)) AS flagged FROM mail_messages ${IN_PLACE} AND uid > ? AND uid <= ?)
    UPDATE mail_messages AS mail SET headers_at = iif(here, max(1, headers_at), 0), seen = now.seen, flagged = iif(here, now.flagged, mail.flagged)
    FROM now WHERE mail.number = now.number
      AND ((headers_at > 0) <> here OR mail.seen <> now.seen OR (here AND mail.flagged <> now.flagged))
  `).run(uids, unseen, flagged, ...placeOf(scope), after, upTo)
}

export function noteSeen(uid: number, scope: MailboxScope): void {
  sql(`UPDATE mail_messages SET seen = 1 ${IN_PLACE} AND uid = ?`).run(...placeOf(scope), uid)
}

export function noteMoved(uid: number, scope: MailboxScope): void {
  sql(`UPDATE mail_messages SET headers_at = 0 ${IN_PLACE} AND uid = ?`).run(...placeOf(scope), uid)
}

/** It is back in the inbox under a new number, with everything that is known of it. */
export function noteBroughtBack(before: number, uid: number, scope: MailboxScope): void {
  const place = placeOf(scope)
  inTransaction(() => {
    // A listing may have come first.
    sql(`DELETE FROM mail_fts WHERE rowid IN (SELECT number FROM mail_messages ${IN_PLACE} AND uid = ?)`).run(...place, uid)
    for (const table of ['mail_messages', 'mail_attachments']) {
      sql(`DELETE FROM ${table} ${IN_PLACE} AND uid = ?`).run(...place, uid)
      sql(`UPDATE ${table} SET uid = ? ${IN_PLACE} AND uid = ?`).run(uid, ...place, before)
    }
    sql(`UPDATE mail_messages SET headers_at = ? ${IN_PLACE} AND uid = ?`).run(Date.now(), ...place, uid)
    reindexStoredMail(uid, scope)
  })
}

/** When the server counts anew, its numbers name other messages: what was stored under them would stand under foreign subjects. */
export function keepMailboxOf(uidValidity: number, scope: MailboxScope): void {
  const place = placeOf(scope)
  const known = sqlValue<string[], number | null>(`SELECT uid_validity FROM mail_sync_state ${IN_PLACE}`).get(...place)
  if (known === uidValidity) return
  inTransaction(() => {
    if (known != null) {
      sql(`DELETE FROM mail_fts WHERE rowid IN (SELECT number FROM mail_messages ${IN_PLACE})`).run(...place)
      for (const table of ['mail_messages', 'mail_attachments', 'mail_sync_state']) sql(`DELETE FROM ${table} ${IN_PLACE}`).run(...place)
      sql("UPDATE mail_folders SET pinned = '', excluded = '' WHERE lists_account = ? OR lists_account IS NULL").run(place[0])
    }
    sql(`
      INSERT INTO mail_sync_state (account_key, mailbox, uid_validity) VALUES (?, ?, ?)
      ON CONFLICT (account_key, mailbox) DO UPDATE SET uid_validity = excluded.uid_validity`).run(...place, uidValidity)
  })
}

// ── readers ──────────────────────────────────────────────────────────────────
export const getStoredMail = (uid: number, scope: MailboxScope): StoredMail | null =>
  selectMail(`${IN_PLACE} AND uid = ?`, ...placeOf(scope), uid)[0] ?? null

export function listStoredMail({ limit, beforeDate, ...scope }: MailboxScope & { limit?: number; beforeDate?: number }): StoredMail[] {
  const before = beforeDate || Number.MAX_SAFE_INTEGER
  return selectMail(`${IN_PLACE} AND date < ? ORDER BY date DESC, uid DESC LIMIT ?`, ...placeOf(scope), before, clamp(limit, 40, 500))
}

/** Those that the inbox still holds, the newest first, in pages like the server's. */
export function listStoredInbox({ limit, beforeUid, ...scope }: MailboxScope & { limit?: number; beforeUid?: number }): {
  messages: StoredMail[]
  hasMore: boolean
  total: number
} {
  const place = placeOf(scope)
  const most = clamp(limit, 40, 500)
  const rows = selectMail(
    `${IN_PLACE} AND headers_at > 0 AND uid < ? ORDER BY uid DESC LIMIT ?`,
    ...place,
    beforeUid ?? Number.MAX_SAFE_INTEGER,
    most + 1,
  )
  const total = sqlValue<string[], number>(`SELECT COUNT(*) FROM mail_messages ${IN_PLACE} AND headers_at > 0`).get(...place) ?? 0
  return { messages: rows.slice(0, most), hasMore: rows.length > most, total }
}

/** Invitations and letters without a name were once stored as "attachment". */
export function getStoredAttachments(uid: number, scope: MailboxScope): StoredAttachment[] {
  return sql<unknown[], StoredAttachment>(
    `SELECT uid, CASE WHEN filename <> 'attachment' THEN filename WHEN content_type IN ('text/calendar', 'application/ics') THEN 'invite.ics'
       WHEN content_type = 'message/rfc822' THEN 'message.eml' ELSE filename END AS filename, content_type AS contentType, size_bytes AS sizeBytes, text_content AS textContent
     FROM mail_attachments ${IN_PLACE} AND uid = ? ORDER BY filename`,
  ).all(...placeOf(scope), uid)
}

/** Newest first; with a list only those that the server still has, since the others would stand at the head for good. */
export function mailMissingBodies({ limit, among, ...scope }: MailboxScope & { limit?: number; among?: readonly number[] }): StoredMail[] {
  const listed = among ? 'AND uid IN (SELECT value FROM json_each(?))' : ''
  return selectMail(
    `${IN_PLACE} AND body_at IS NULL ${listed} ORDER BY date DESC LIMIT ?`,
    ...placeOf(scope),
    ...(among ? [JSON.stringify(among)] : []),
    clamp(limit, 20, 200),
  )
}

/** The given numbers that have no row yet. */
export function mailLacking(uids: readonly number[], scope: MailboxScope): number[] {
  const stored = new Set(sqlValue<string[], number>(`SELECT uid FROM mail_messages ${IN_PLACE}`).all(...placeOf(scope)))
  return uids.filter((uid) => !stored.has(uid))
}

export interface MailStoreStats {
  messages: number
  withBodies: number
  withoutText: number
  attachments: number
  newestDate: number | null
  oldestDate: number | null
}
export const NOTHING_STORED: MailStoreStats = {
  messages: 0,
  withBodies: 0,
  withoutText: 0,
  attachments: 0,
  newestDate: null,
  oldestDate: null,
}

export function mailStoreStats(scope: MailboxScope): MailStoreStats {
  const place = placeOf(scope)
  const stats = sql<string[], Omit<MailStoreStats, 'attachments'>>(
    `SELECT COUNT(*) AS messages, COUNT(body_at) AS withBodies, COALESCE(SUM(body_at IS NULL AND headers_at > 0), 0) AS withoutText,
       MAX(date) AS newestDate, MIN(date) AS oldestDate FROM mail_messages ${IN_PLACE}`,
  ).get(...place)
  const attachments = sqlValue<string[], number>(`SELECT COUNT(*) FROM mail_attachments ${IN_PLACE}`).get(...place) ?? 0
  return { ...NOTHING_STORED, ...stats, attachments }
}
