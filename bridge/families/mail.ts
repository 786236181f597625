// Mail.
import type { CalendarFile } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import type {
  AttachmentChoice,
  InboxItem,
  InboxPage,
  MailAccount,
  MailAccountDraft,
  MailCount,
  MailMessage,
  MailOverview,
  MailPart,
  MailSearchFilter,
  MailSyncProgress,
  MailToAnswer,
  NewMail,
  OutgoingMail,
  ReplyDraft,
  SendResult,
  StoredThreadRequest,
  ThreadMessage,
  TrailEntry,
  TriagedMails,
  TriageResult,
  Unsubscribe,
} from '../../shared/records/mail.ts'
import { any, boolean, call, event, number, object, optional, type Page, string } from '../family.ts'

export const mail = {
  onNewMail: event<[mail: NewMail]>('mail:newMail'),
  searchStored: call<
    (
      query: string,
      filter?: MailSearchFilter,
      options?: { limit?: number; beforeDate?: number },
    ) => Result<{ items: InboxItem[]; coverage: MailSyncProgress }>
  >([string, optional(object), optional(object)]),
  storedThread: call<(request: StoredThreadRequest) => Result<{ messages: ThreadMessage[] }>>([object]),
  /** These letters and all others of their conversations, also those that have left the inbox. */
  conversations: call<(uids: number[]) => Result<{ items: InboxItem[] }>>([any]),
  archive: call<(uid: number) => Result>([number]),
  /** Into the inbox again, from wherever it was moved to. `uid` is its new number. */
  bringBack: call<(uid: number) => Result<{ uid: number }>>([number]),
  triage: call<(limit?: number) => TriageResult & { unsubTargets?: Record<number, Unsubscribe>; mails?: TriagedMails }>(null),
  createCategory: call<(path: string) => Result<{ created: boolean; path: string }>>([string]),
  move: call<(uid: number, target: string) => Result>([number, string]),
  trash: call<(uid: number) => Result>([number]),
  spam: call<(uid: number) => Result>([number]),
  getAccount: call<() => MailAccount>(null),
  saveAccount: call<(config: MailAccountDraft) => Result<{ account: MailAccount }>>([object]),
  testAccount: call<(config: MailAccountDraft) => Result>([object]),
  clearAccount: call<() => Result>(null),
  list: call<(limit?: number, beforeUid?: number) => Result<InboxPage>>(null),
  /** The same pages as far as they are kept on this computer, without asking the server. */
  listStored: call<(limit?: number, beforeUid?: number) => Result<InboxPage>>(null),
  /** Counts all of the inbox that is kept on this computer, however much of it is shown. */
  overview: call<() => MailOverview>(null),
  /** The newest of a part of it; `count` and `unread` are those of the whole part. */
  listPart: call<(part: MailPart, limit?: number) => Result<MailCount & { items: InboxItem[] }>>([object, optional(number)]),
  get: call<(uid: number) => Result<{ message: MailMessage }>>([number]),
  /** With the program that the system has for such files; a kind that could act is only saved. */
  openAttachment: call<(file: AttachmentChoice) => Result>([object]),
  /** One that was forwarded or came back as a whole. */
  readLetter: call<(file: AttachmentChoice) => Result<{ message: MailMessage }>>([object]),
  /** An invitation, or a whole calendar. Changes nothing. */
  readCalendarFile: call<(file: AttachmentChoice) => Result<{ file: CalendarFile }>>([object]),
  /** Asks where to. */
  saveAttachment: call<(file: AttachmentChoice) => Result<{ saved: boolean }>>([object]),
  markSeen: call<(uid: number) => Result>([number]),
  send: call<(mail: Partial<OutgoingMail>) => SendResult>([object], { large: true }),
  /** Letters that the window will send itself after so many milliseconds. If it is gone by then, the core does. */
  holdLetters: call<(id: string, letters: Partial<OutgoingMail>[], ms: number) => void>([string, any, number], { large: true }),
  /** False when they have gone already. `isToSend`: the window sends them now, each with the id it was held with. */
  releaseLetters: call<(id: string, isToSend?: boolean) => boolean>([string, optional(boolean)]),
  /** What became of a letter that was sent with this id. `begun`: the program ended meanwhile, and nobody knows. */
  outcomeOf: call<(id: string) => 'begun' | 'gone' | null>([string]),
  suggestReply: call<(incoming: Partial<MailToAnswer>, trail?: TrailEntry[]) => ReplyDraft>([object, optional(any)]),
}

declare module '../api.ts' {
  interface Api {
    readonly mail: Page<typeof mail>
  }
}
