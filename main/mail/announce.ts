// Tells the window of new mail, once for each message. The first look at a mailbox only takes note of how far it goes.
import { mail } from '../../bridge/families/mail.ts'
import { tellWindows } from '../calls/events.ts'
import type { MailConfig } from './account.ts'
import type { Listing } from './imap.ts'
import { accountKeyOf } from './store.ts'

let known: { mailbox: string; newest: number } | null = null
const back = new Set<number>()
/** The user took it out of the inbox and back again: it has a new number, and is not new. */
export const expectBack = (uid: number): void => void back.add(uid)

export function announceNewMail({ items, uids, uidValidity }: Listing, { host, user }: MailConfig): void {
  const mailbox = [host, accountKeyOf(user), uidValidity].join(' ')
  const before = known?.mailbox === mailbox ? known.newest : null
  known = { mailbox, newest: uids.reduce((most, uid) => Math.max(most, uid), before ?? 0) }
  if (before === null) return
  // Numbers only grow, so older mail that is read later, or marked as unread again, is not taken for new.
  const fresh = items.filter(({ seen, uid }) => !seen && uid > before && !back.has(uid))
  const [first] = fresh
  if (!first) return
  const title = fresh.length === 1 ? `Mail from ${first.fromName || first.fromAddress}` : `${fresh.length} new emails`
  const body = fresh.slice(0, 3).map(({ subject }) => subject || '(no subject)')
  tellWindows(mail.onNewMail, { title, body: body.join(' · '), uid: first.uid })
}
