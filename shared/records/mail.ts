// Mail as the window and the core know it.
import type { InboxRules } from '../mailFilter.ts'

export interface MailAccount {
  configured: boolean
  host: string
  port: number
  secure: boolean
  user: string
  email: string
  /** The user's own, as the recipients read it; may be empty. */
  name: string
  /** Of the server that sends; empty and 0 while it is derived from `host`. */
  sendingHost: string
  sendingPort: number
}
/** What the user types to connect an account; without an address of its own the user name is the sender's. */
export interface MailAccountDraft {
  host: string
  port: number
  secure: boolean
  user: string
  email?: string
  name?: string
  sendingHost?: string
  sendingPort?: number
  password: string
}

/** Where the sender said one can unsubscribe. */
export interface Unsubscribe {
  kind: 'http' | 'mailto'
  target: string
}
export interface InboxItem {
  uid: number
  fromName: string
  fromAddress: string
  subject: string
  /** 0 when the message has no date. */
  date: number
  seen: boolean
  flagged: boolean
  hasAttachments: boolean
  messageId: string | null
  inReplyTo: string | null
  references: string[]
  unsubscribe: Unsubscribe | null
  oneClickUnsubscribe: boolean
  /** The beginning of the text, when it has been fetched. */
  snippet?: string
  /** It is no longer in the inbox. */
  away?: boolean
}
export interface InboxPage {
  items: InboxItem[]
  hasMore: boolean
  /** The lowest number on the page: the next one begins below it. */
  nextCursor: number | null
  total: number
  /** In the whole inbox, as far as that is known. */
  unread?: number
}

export interface MailAttachment {
  filename: string
  size: number
  contentType: string
}
/** One attachment of a message. Two may have the same name. */
export interface AttachmentChoice {
  uid: number
  filename: string
  index: number
}
export interface MailMessage {
  uid: number
  fromName: string
  fromAddress: string
  to: string
  subject: string
  date: number
  text: string
  html: string | null
  attachments: MailAttachment[]
  messageId: string | null
  references: string[]
  toAddresses: string[]
  ccAddresses: string[]
  /** Where answers go when it is not the sender: forms and mailing lists name another address. */
  replyTo: string | null
  /** Where it lies when it is no longer in the inbox. */
  folder?: string
}

export interface StoredMail {
  uid: number
  accountKey: string
  mailbox: string
  messageId: string | null
  fromName: string
  fromAddress: string
  toText: string
  subject: string
  date: number
  seen: boolean
  flagged: boolean
  hasAttachments: boolean
  /** Null until it has been fetched. */
  bodyText: string | null
  headersAt: number
  bodyAt: number | null
  unsubscribe: Unsubscribe | null
  oneClickUnsubscribe: boolean
  inReplyTo: string | null
  references: string[]
  /** It has left the inbox since: archived, filed or deleted, here or on another device. */
  away: boolean
}
export interface StoredAttachment {
  uid: number
  filename: string
  contentType: string
  sizeBytes: number
  textContent: string | null
}
export interface MailSearchHit {
  message: StoredMail
  attachments: StoredAttachment[]
  /** Larger is better; it does not order the hits. */
  score: number
}
export interface MailSearchFilter extends Partial<InboxRules> {
  after?: number
  before?: number
}

/** How much of the mailbox can be searched here. */
export interface MailSyncProgress {
  connected: boolean
  messages: number
  withBodies: number
  /** Messages of the inbox whose text is still to be fetched. */
  withoutText: number
  attachments: number
  headersComplete: boolean
  oldestDate: number | null
  newestDate: number | null
  /** The sweep waits, because the server could not be reached or refused the sign-in. */
  backedOff: boolean
}

export interface StoredThreadRequest {
  accountKey?: string
  mode: 'one' | 'thread'
  uids: number[]
  rootMessageId?: string
}
export interface ThreadMessage {
  uid: number
  fromName: string
  fromAddress: string
  toText: string
  subject: string
  date: number
  seen: boolean
  hasAttachments: boolean
  bodyText: string | null
  attachments: { filename: string; contentType: string; sizeBytes: number }[]
}
export interface NewMail {
  title: string
  body: string
  uid: number
}

// ── between the core and the process that reads messages ─────────────────────
export interface MailRequest {
  id: number
  source: Uint8Array
  /** With the attachments' bytes, from which their words are read. */
  withContent: boolean
}
export interface ParsedMail {
  fromName: string
  fromAddress: string
  to: string
  subject: string
  date: number
  text: string
  html: string | null
  messageId: string | null
  inReplyTo: string | null
  references: string[]
  toAddresses: string[]
  ccAddresses: string[]
  replyTo: string | null
  attachments: { filename: string; size: number; contentType: string; content?: Uint8Array }[]
}

// ── writing ──────────────────────────────────────────────────────────────────
export interface OutgoingMail {
  /** Whoever gives one can ask again after a break: a letter of one id goes once. */
  id?: string
  to: string[]
  cc: string[]
  bcc: string[]
  subject: string
  text: string
  inReplyTo?: string
  references?: string[]
  /** Goes along as a calendar file, which the recipient's program can accept. */
  meeting?: MeetingInMail
}
export interface MeetingInMail {
  uid: string
  title: string
  startMs: number
  durationMin: number
  description?: string
  location?: string
  /** How it repeats. */
  recurrence?: string
  /** For one day of a series: the time that the series itself gives it. */
  occurrence?: number
  /** And all that follow it. */
  andLater?: boolean
  /** Later versions have higher numbers. */
  sequence?: number
  /** It will not take place. */
  cancelled?: boolean
}
/**
 * `rejected` are the recipients that the server refused while it took the message for the others. `isUnreached`: the server has heard
 * nothing of it. `waits`: it is kept, and goes once the server can be reached.
 */
export type SendResult = { ok: true; rejected?: string[] } | { ok: false; error: string; isUnreached?: true; waits?: true }

export interface MailToAnswer {
  subject: string
  from: string
  body: string
}
export interface TrailEntry {
  from: string
  date?: number
  body: string
}
export type ReplyDraft =
  | { ok: true; reply: string; skip?: undefined; confidence?: number; note?: string }
  | { ok: true; skip: true; skipReason: string }
  | { ok: false; error: string; needsApiKey?: true }

// ── tidying up ───────────────────────────────────────────────────────────────
export type TriageAction = 'keep' | 'file' | 'trash' | 'spam' | 'unsubscribe'
export interface TriageSuggestion {
  uid: number
  action: TriageAction
  reason: string
  /** Where it is filed, and whether that folder is still to be made. */
  category?: string
  newCategory?: boolean
}
/** So that each suggestion can say which message it is about. */
export type TriagedMails = Record<number, { subject: string; from: string }>
export interface TriagePlan {
  suggestions: TriageSuggestion[]
  newCategories: string[]
  rejected: { uid: number; proposed: string; because: string }[]
}
export type TriageResult = { ok: true; plan: TriagePlan } | { ok: false; plan: TriagePlan; error: string }

// ── tags ─────────────────────────────────────────────────────────────────────
/** A saved way of looking at the inbox. Its lists force messages in or out, whatever the rules say. */
export interface MailTag {
  id: string
  name: string
  colour: string
  rules: Partial<InboxRules>
  nodeId: string | null
  pinned: number[]
  excluded: number[]
  sortOrder: number
  createdAt: number
  updatedAt: number
}
/** What the whole inbox on this computer holds, and each tag of it. */
export interface MailCount {
  count: number
  unread: number
}
export interface MailOverview {
  inbox: MailCount
  unsorted: MailCount
  /** By the tag's id. */
  tags: Record<string, MailCount>
}
/** A part of the inbox: a tag's, what carries no tag, or what some rules let through. */
export type MailPart = { tagId: string } | { unsorted: true } | { rules: Partial<InboxRules> }
export type MailTagDraft = Partial<Pick<MailTag, 'name' | 'colour' | 'rules' | 'nodeId'>>
export type MailTagPatch = Partial<Omit<MailTag, 'id' | 'createdAt' | 'updatedAt'>>
