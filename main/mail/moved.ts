// What left the inbox, archived, filed or thrown away, here or on another device: it can still be read, and brought back.
import type { ParsedMail } from '../../shared/records/mail.ts'
import { accountName, type MailConfig } from './account.ts'
import { expectBack } from './announce.ts'
import { withMailServer } from './connection.ts'
import { type archiveMessage, foldersOf, INBOX, type MailPlace, moveFrom, readMessage, withFolder } from './imap.ts'
import { scopeOf } from './ingest.ts'
import { getStoredMail, noteBroughtBack, noteMoved } from './store.ts'
import { listMailTags, updateMailTag } from './tags.ts'

/** Where messages are moved to most; other folders come after. */
const FIRST = ['\\Archive', '\\All', '\\Trash', '\\Junk']
/** They hold what the user wrote. */
const OWN = ['\\Sent', '\\Drafts']

/** Since the start, by the numbers they had in the inbox: a message without an id of its own is found again by nothing else. */
const places = new Map<string, MailPlace>()
/** In another account the same number names another message. */
const keyOf = (config: MailConfig, uid: number): string => `${accountName(config)} ${uid}`
export const forgetPlaces = (): void => places.clear()

export async function takeOut(config: MailConfig, uid: number, move: typeof archiveMessage): Promise<void> {
  const place = await move(config, uid)
  if (place) places.set(keyOf(config, uid), place)
  noteMoved(uid, scopeOf(config))
}

async function findIn(config: MailConfig, folders: readonly string[], messageId: string): Promise<MailPlace | null> {
  for (const folder of folders) {
    const uids = await withMailServer(config, (client) =>
      // Some folders cannot be opened. A dead line is still a failure.
      withFolder(client, folder, () => client.search({ header: { 'message-id': messageId } }, { uid: true })).catch(() => []),
    )
    const uid = uids ? uids.at(-1) : undefined
    if (uid !== undefined) return { folder, uid }
  }
  return null
}

async function findMoved(config: MailConfig, uid: number): Promise<MailPlace | null> {
  const messageId = getStoredMail(uid, scopeOf(config))?.messageId
  const noted = places.get(keyOf(config, uid)) ?? null
  // Its number there may be out of date by now: the id decides.
  if (!messageId) return noted
  const rank = (use: string | null) => (use && FIRST.includes(use) ? FIRST.indexOf(use) : FIRST.length)
  const folders = (await withMailServer(config, foldersOf))
    .filter(({ path, specialUse }) => path !== INBOX && !OWN.includes(specialUse ?? ''))
    .sort((a, b) => rank(a.specialUse) - rank(b.specialUse))
    .map(({ path }) => path)
  return findIn(config, noted ? [noted.folder, ...folders] : folders, messageId)
}

/** With the folder that it lies in now. */
export async function readMoved(
  config: MailConfig,
  uid: number,
  withContent = false,
): Promise<{ mail: ParsedMail; folder: string } | null> {
  const place = await findMoved(config, uid)
  const mail = place && (await readMessage(config, place, withContent))
  return mail && { mail, folder: place.folder }
}

/** Answers its new number in the inbox. */
export async function bringBack(config: MailConfig, uid: number): Promise<number> {
  const place = await findMoved(config, uid)
  if (!place) throw new Error('This message is no longer on the mail server.')
  const scope = scopeOf(config)
  const messageId = getStoredMail(uid, scope)?.messageId
  const back = (await moveFrom(config, place, INBOX)) ?? (messageId ? await findIn(config, [INBOX], messageId) : null)
  if (!back) return uid
  expectBack(back.uid)
  noteBroughtBack(uid, back.uid, scope)
  const renumber = (uids: readonly number[]) => uids.map((one) => (one === uid ? back.uid : one))
  for (const { id, pinned, excluded } of listMailTags()) {
    if (pinned.includes(uid) || excluded.includes(uid)) updateMailTag(id, { pinned: renumber(pinned), excluded: renumber(excluded) })
  }
  return back.uid
}
