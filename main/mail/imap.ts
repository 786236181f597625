// What is read from and done on the user's mail server, in the inbox.
import type { FetchMessageObject, ImapFlow, MessageStructureObject } from 'imapflow'
import { type FolderDuty, folderFor, isReservedFolder, type MailFolder } from '../../shared/mail/folders.ts'
import { asMailLine, readThreading, readUnsubscribe } from '../../shared/mail/headers.ts'
import { pageOfUids, uidRange } from '../../shared/mail/uids.ts'
import type { InboxItem, InboxPage, MailMessage, ParsedMail } from '../../shared/records/mail.ts'
import type { MailConfig } from './account.ts'
import { withMailServer } from './connection.ts'
import { NO_SENDER, NO_SUBJECT, parseMail, toMessage } from './reading.ts'

const PAGE = 40
const HEADERS = ['in-reply-to', 'references', 'list-unsubscribe', 'list-unsubscribe-post']

async function withFolder<T>(client: ImapFlow, path: string, run: () => Promise<T>): Promise<T> {
  const lock = await client.getMailboxLock(path)
  try {
    return await run()
  } finally {
    lock.release()
  }
}
const inInbox = <T>(config: MailConfig, run: (client: ImapFlow) => Promise<T>): Promise<T> =>
  withMailServer(config, (client) => withFolder(client, 'INBOX', () => run(client)))

// ── listing ──────────────────────────────────────────────────────────────────
const hasRealAttachment = (part: MessageStructureObject | undefined): boolean =>
  part?.disposition?.toLowerCase() === 'attachment' || (part?.childNodes ?? []).some(hasRealAttachment)

function toItem({ uid, envelope, flags, bodyStructure, headers }: FetchMessageObject): InboxItem {
  const [sender] = envelope?.from ?? []
  const lines = headers?.toString('utf8') ?? ''
  return {
    uid,
    fromName: asMailLine(sender?.name) || sender?.address || NO_SENDER,
    fromAddress: sender?.address ?? '',
    subject: asMailLine(envelope?.subject) || NO_SUBJECT,
    date: envelope?.date ? new Date(envelope.date).getTime() || 0 : 0,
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
  /** Of all messages in the inbox. */
  uids: number[]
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
    const uidValidity = box ? Number(box.uidValidity) : 0
    const total = box ? box.exists : 0
    const nothing: Listing = { items: [], hasMore: false, nextCursor: null, total, uidValidity, uids: [] }
    if (!total) return nothing
    const all = await client.search({ all: true }, { uid: true })
    if (!all) throw new Error('The mail server refused to list the mailbox.')
    const { uids, ...page } = choose(all, uidValidity)
    if (!uids.length) return { ...nothing, uids: all }
    const query = { uid: true, envelope: true, flags: true, bodyStructure: true, headers: HEADERS }
    const found = await client.fetchAll(uidRange(uids), query, { uid: true })
    return { ...nothing, ...page, items: found.map(toItem).sort((a, b) => b.date - a.date), uids: all }
  })
}

export const listInbox = (config: MailConfig, { limit = PAGE, beforeUid }: { limit?: number; beforeUid?: number | null } = {}) =>
  listChosen(config, (uids) => pageOfUids(uids, limit, beforeUid))

// ── single messages ──────────────────────────────────────────────────────────
function readSource(config: MailConfig, uid: number, withContent: boolean): Promise<ParsedMail | null> {
  return inInbox(config, async (client) => {
    const found = await client.fetchOne(String(uid), { source: true }, { uid: true })
    return found ? (found.source ?? null) : null
  }).then((source) => source && parseMail(source, withContent))
}
export async function getMessage(config: MailConfig, uid: number): Promise<MailMessage | null> {
  const parsed = await readSource(config, uid, false)
  return parsed && toMessage(uid, parsed)
}
/** With the bytes of its attachments. */
export const getMessageForIngest = (config: MailConfig, uid: number): Promise<ParsedMail | null> => readSource(config, uid, true)

export const markSeen = (config: MailConfig, uid: number): Promise<void> =>
  inInbox(config, async (client) => {
    await client.messageFlagsAdd(String(uid), ['\\Seen'], { uid: true })
  })

export const moveMessage = (config: MailConfig, uid: number, target: string): Promise<void> =>
  inInbox(config, async (client) => {
    if (!(await client.messageMove(String(uid), target, { uid: true }))) throw new Error('The mail server did not move the message.')
  })

// ── folders ──────────────────────────────────────────────────────────────────
const foldersOf = async (client: ImapFlow): Promise<MailFolder[]> =>
  (await client.list()).map(({ path, name, specialUse }) => ({
    path,
    name,
    specialUse: specialUse ?? null,
    reserved: Boolean(specialUse) || isReservedFolder(name),
  }))

export const listMailboxes = (config: MailConfig): Promise<MailFolder[]> => withMailServer(config, foldersOf)

async function moveToDuty(config: MailConfig, uid: number, duty: FolderDuty): Promise<void> {
  const target = await withMailServer(config, async (client) => {
    const folders = await foldersOf(client).catch(() => null)
    const { path, exists } = folderFor(duty, folders ?? [])
    // An archive that could not be looked for is probably there.
    if (!exists && (folders || duty !== 'archive')) await client.mailboxCreate(path).catch(() => {})
    return path
  })
  await moveMessage(config, uid, target)
}
export const archiveMessage = (config: MailConfig, uid: number): Promise<void> => moveToDuty(config, uid, 'archive')
export const trashMessage = (config: MailConfig, uid: number): Promise<void> => moveToDuty(config, uid, 'trash')

export async function junkMessage(config: MailConfig, uid: number): Promise<void> {
  // Servers that learn from it read the keyword; others may refuse it.
  await inInbox(config, (client) => client.messageFlagsAdd(String(uid), ['$Junk'], { uid: true })).catch(() => {})
  await moveToDuty(config, uid, 'junk')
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

async function sentFolder(client: ImapFlow): Promise<string> {
  const folders = await foldersOf(client).catch(() => [])
  const sent = folders.find(({ specialUse }) => specialUse === '\\Sent') ?? folders.find(({ path }) => /sent/i.test(path))
  return sent?.path ?? 'Sent'
}

export const keepSent = (config: MailConfig, message: Buffer): Promise<void> =>
  withMailServer(config, async (client) => {
    await client.append(await sentFolder(client), message, ['\\Seen'])
  })

/** How the user writes: the texts of the newest sent messages, oldest first. */
export async function sampleSent(config: MailConfig, limit = 20): Promise<string[]> {
  const sources = await withMailServer(config, async (client) => {
    return withFolder(client, await sentFolder(client), async () => {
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
