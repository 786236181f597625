// What is read from and done on the user's mail server, in the inbox.
import type { FetchMessageObject, ImapFlow, MessageStructureObject, SearchObject } from 'imapflow'
import { decodeText } from '../../shared/decodeText.ts'
import { type FolderDuty, folderFor, isReservedFolder, type MailFolder } from '../../shared/mail/folders.ts'
import { asMailLine, readThreading, readUnsubscribe, repairLine } from '../../shared/mail/headers.ts'
import { pageOfUids, uidRange } from '../../shared/mail/uids.ts'
import type { InboxItem, InboxPage, MailMessage, ParsedMail } from '../../shared/records/mail.ts'
import type { MailConfig } from './account.ts'
import { withMailServer } from './connection.ts'
import { NO_SENDER, NO_SUBJECT, parseMail, timeOf, toMessage } from './reading.ts'

const PAGE = 40
const HEADERS = ['subject', 'from', 'in-reply-to', 'references', 'list-unsubscribe', 'list-unsubscribe-post']

export const INBOX = 'INBOX'
/** Where the server keeps a message. */
export interface MailPlace {
  folder: string
  uid: number
}

export async function withFolder<T>(client: ImapFlow, path: string, run: () => Promise<T>): Promise<T> {
  const lock = await client.getMailboxLock(path)
  try {
    return await run()
  } finally {
    lock.release()
  }
}
const inInbox = <T>(config: MailConfig, run: (client: ImapFlow) => Promise<T>): Promise<T> =>
  withMailServer(config, (client) => withFolder(client, INBOX, () => run(client)))

// ── listing ──────────────────────────────────────────────────────────────────
const hasRealAttachment = (part: MessageStructureObject | undefined): boolean =>
  part?.disposition?.toLowerCase() === 'attachment' || (part?.childNodes ?? []).some(hasRealAttachment)

function toItem({ uid, envelope, flags, bodyStructure, headers, internalDate }: FetchMessageObject): InboxItem {
  const [sender] = envelope?.from ?? []
  const lines = headers ? decodeText(headers) : ''
  return {
    uid,
    fromName: asMailLine(repairLine(sender?.name ?? '', lines, 'from')) || sender?.address || NO_SENDER,
    fromAddress: sender?.address ?? '',
    subject: asMailLine(repairLine(envelope?.subject ?? '', lines, 'subject')) || NO_SUBJECT,
    date: timeOf(envelope?.date, internalDate),
    seen: flags?.has('\\Seen') ?? false,
    flagged: flags?.has('\\Flagged') ?? false,
    hasAttachments: hasRealAttachment(bodyStructure),
    messageId: envelope?.messageId ?? null,
    ...readThreading(lines),
    ...readUnsubscribe(lines),
  }
}

export interface Listing extends InboxPage {
  /** Changes when the server numbers its messages anew. */
  uidValidity: number
  /** Of all messages in the inbox, then of those that are unread and flagged: other devices change them too. */
  uids: number[]
  unseen: number[]
  flagged: number[]
}

/** The messages that `choose` takes out of all numbers, newest first. */
export function listChosen(
  config: MailConfig,
  choose: (uids: number[], uidValidity: number) => { uids: number[]; hasMore: boolean; nextCursor: number | null },
): Promise<Listing> {
  return inInbox(config, async (client) => {
    // On a connection that has stood open, the server tells of new mail only when it is asked something.
    await client.noop()
    const box = client.mailbox
    if (!box) throw new Error('The mail server closed the mailbox.')
    const uidValidity = Number(box.uidValidity)
    const total = box.exists
    const nothing: Listing = { items: [], hasMore: false, nextCursor: null, total, uidValidity, uids: [], unseen: [], flagged: [] }
    if (!total) return nothing
    const find = async (query: SearchObject): Promise<number[]> => {
      const found = await client.search(query, { uid: true })
      if (!found) throw new Error('The mail server refused to list the mailbox.')
      return found
    }
    const all = await find({ all: true })
    const state = { uids: all, unseen: await find({ seen: false }), flagged: await find({ flagged: true }) }
    const { uids, ...page } = choose(all, uidValidity)
    if (!uids.length) return { ...nothing, ...state }
    const query = { uid: true, envelope: true, flags: true, bodyStructure: true, headers: HEADERS, internalDate: true }
    const found = await client.fetchAll(uidRange(uids), query, { uid: true })
    return { ...nothing, ...page, ...state, items: found.map(toItem).sort((a, b) => b.date - a.date) }
  })
}

export const listInbox = (config: MailConfig, { limit = PAGE, beforeUid }: { limit?: number; beforeUid?: number | null } = {}) =>
  listChosen(config, (uids) => pageOfUids(uids, limit, beforeUid))

// ── single messages ──────────────────────────────────────────────────────────
export async function readMessage(config: MailConfig, { folder, uid }: MailPlace, withContent = false): Promise<ParsedMail | null> {
  const found = await withMailServer(config, (client) =>
    withFolder(client, folder, () => client.fetchOne(String(uid), { source: true, internalDate: true }, { uid: true })),
  )
  const source = found ? found.source : undefined
  if (!found || !source) return null
  const parsed = await parseMail(source, withContent)
  return { ...parsed, date: timeOf(parsed.date, found.internalDate) }
}
export async function getMessage(config: MailConfig, uid: number): Promise<MailMessage | null> {
  const parsed = await readMessage(config, { folder: INBOX, uid })
  return parsed && toMessage(uid, parsed)
}

export const markSeen = (config: MailConfig, uid: number): Promise<void> =>
  inInbox(config, async (client) => {
    await client.messageFlagsAdd(String(uid), ['\\Seen'], { uid: true })
  })

/** Answers where it is now, when the server says so. */
export const moveFrom = (config: MailConfig, { folder, uid }: MailPlace, target: string): Promise<MailPlace | null> =>
  withMailServer(config, (client) =>
    withFolder(client, folder, async () => {
      const moved = await client.messageMove(String(uid), target, { uid: true })
      if (!moved) throw new Error('The mail server did not move the message.')
      const now = moved.uidMap?.get(uid)
      return now === undefined ? null : { folder: moved.destination, uid: now }
    }),
  )
export const moveMessage = (config: MailConfig, uid: number, target: string): Promise<MailPlace | null> =>
  moveFrom(config, { folder: INBOX, uid }, target)

// ── folders ──────────────────────────────────────────────────────────────────
export const foldersOf = async (client: ImapFlow): Promise<MailFolder[]> =>
  (await client.list()).map(({ path, name, specialUse }) => ({
    path,
    name,
    specialUse: specialUse ?? null,
    reserved: Boolean(specialUse) || isReservedFolder(name),
  }))

export const listMailboxes = (config: MailConfig): Promise<MailFolder[]> => withMailServer(config, foldersOf)

async function moveToDuty(config: MailConfig, uid: number, duty: FolderDuty): Promise<MailPlace | null> {
  const target = await withMailServer(config, async (client) => {
    const folders = await foldersOf(client).catch(() => null)
    const { path, exists } = folderFor(duty, folders ?? [])
    // An archive that could not be looked for is probably there.
    if (!exists && (folders || duty !== 'archive')) await client.mailboxCreate(path).catch(() => {})
    return path
  })
  return moveMessage(config, uid, target)
}
export const archiveMessage = (config: MailConfig, uid: number): Promise<MailPlace | null> => moveToDuty(config, uid, 'archive')
export const trashMessage = (config: MailConfig, uid: number): Promise<MailPlace | null> => moveToDuty(config, uid, 'trash')

export async function junkMessage(config: MailConfig, uid: number): Promise<MailPlace | null> {
  // Servers that learn from it read the keyword; others may refuse it.
  await inInbox(config, (client) => client.messageFlagsAdd(String(uid), ['$Junk'], { uid: true })).catch(() => {})
  return moveToDuty(config, uid, 'junk')
}

export function createMailbox(config: MailConfig, path: string): Promise<{ created: boolean; path: string }> {
  const wanted = path.trim().replace(/^[./]+|[./]+$/g, '')
  return withMailServer(config, async (client) => {
    if (!wanted) throw new Error('A folder needs a name.')
    const known = (await client.list()).find((one) => one.path.toLowerCase() === wanted.toLowerCase())
    if (known) return { created: false, path: known.path }
    await client.mailboxCreate(wanted)
    return { created: true, path: wanted }
  })
}

const SENT = 'Sent'
async function sentFolder(client: ImapFlow): Promise<string | null> {
  const folders = await foldersOf(client)
  const sent = folders.find(({ specialUse }) => specialUse === '\\Sent') ?? folders.find(({ path }) => /sent/i.test(path))
  return sent?.path ?? null
}

export const keepSent = (config: MailConfig, message: Buffer): Promise<void> =>
  withMailServer(config, async (client) => {
    const known = await sentFolder(client)
    if (!known) await client.mailboxCreate(SENT).catch(() => {})
    await client.append(known ?? SENT, message, ['\\Seen'])
  })

/** How the user writes: the texts of the newest sent messages, oldest first. */
export async function sampleSent(config: MailConfig, limit = 20): Promise<string[]> {
  const sources = await withMailServer(config, async (client) => {
    return withFolder(client, (await sentFolder(client)) ?? SENT, async () => {
      const count = client.mailbox ? client.mailbox.exists : 0
      return count ? client.fetchAll(`${Math.max(1, count - limit + 1)}:*`, { source: true }) : []
    })
  })
  const texts: string[] = []
  for (const { source } of sources) {
    const text = source ? (await parseMail(source)).text : ''
    if (text.trim()) texts.push(text)
  }
  return texts
}
