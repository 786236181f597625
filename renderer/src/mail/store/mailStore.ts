// The mailbox as this window has loaded it, the message that is open, and what is being written.
import type {
  InboxItem,
  MailAccount,
  MailAccountDraft,
  MailMessage,
  OutgoingMail,
  ReplyDraft,
  SendResult,
} from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { type ComposeDraft, forgetDraft, keepDraft, keptDraft, type WrittenMail } from '../compose/keptDraft.ts'
import { collectThreadTrail } from './threads.ts'

type Done = { ok: true } | { ok: false; error: string }

interface MailState {
  account: MailAccount | null
  loadedAccount: boolean
  /** Newest first. */
  messages: InboxItem[]
  open: MailMessage | null
  /** The message that was asked for last, whether it is there yet or not. */
  openUid: number | null
  loadingList: boolean
  loadingOpen: boolean
  error: string | null
  hasMore: boolean
  nextCursor: number | null
  loadingMore: boolean
  total: number
  composing: ComposeDraft | null
  replyDraft: ReplyDraft | null
  draftUid: number | null
  loadingDraft: boolean

  loadAccount(): Promise<void>
  saveAccount(config: MailAccountDraft): Promise<Done>
  testAccount(config: MailAccountDraft): Promise<Done>
  disconnect(): Promise<void>
  refresh(): Promise<void>
  loadMore(): Promise<void>
  openMessage(uid: number): Promise<void>
  closeMessage(): void
  send(mail: OutgoingMail): Promise<SendResult>
  archive(uid: number): Promise<Done>
  startCompose(draft?: ComposeDraft): void
  closeCompose(): void
  /** For a dialog that goes because the user went elsewhere: it shows again with what was written. */
  keepWritten(draft: ComposeDraft, written: WrittenMail): void
  replyToOpen(all: boolean): ComposeDraft | null
  /** The same once the whole message is there: the copy on this computer does not say who else got it and where answers go. */
  replyWhenRead(all: boolean): Promise<ComposeDraft | null>
  suggestReply(message: MailMessage): Promise<void>
}

const PAGE = 40
const said = (error: unknown, otherwise: string) => (error instanceof Error && error.message) || otherwise
const newestFirst = (messages: InboxItem[]) => messages.sort((a, b) => b.date - a.date)
const nothingOpen = { open: null, openUid: null, loadingOpen: false }

/** An answer to a message. To all means everybody but the user and those it goes to already. */
export function replyTo(message: MailMessage, all: boolean, own: string): ComposeDraft {
  const to = message.replyTo || message.fromAddress
  const taken = new Set([own, to].map((address) => address.toLowerCase()))
  const others = [...message.toAddresses, ...message.ccAddresses].filter((address) => {
    const key = address.toLowerCase()
    return address && !taken.has(key) && taken.add(key)
  })
  const date = message.date ? new Date(message.date).toLocaleString() : ''
  const quoted = message.text.split('\n').map((line) => `> ${line}`)
  return {
    to: to ? [to] : [],
    cc: all ? others : [],
    bcc: [],
    subject: /^re:/i.test(message.subject) ? message.subject : `Re: ${message.subject}`,
    text: `\n\nOn ${date}, ${message.fromName} <${message.fromAddress}> wrote:\n${quoted.join('\n')}\n`,
    inReplyTo: message.messageId ?? undefined,
    references: [...message.references, ...(message.messageId ? [message.messageId] : [])],
  }
}

let reading: Promise<void> = Promise.resolve()

export const useMailStore = createWindowStore<MailState>((set, get) => ({
  account: null,
  loadedAccount: false,
  messages: [],
  ...nothingOpen,
  loadingList: false,
  error: null,
  hasMore: false,
  nextCursor: null,
  loadingMore: false,
  total: 0,
  composing: null,
  replyDraft: null,
  draftUid: null,
  loadingDraft: false,

  // ── the account ────────────────────────────────────────────────────────────
  async loadAccount() {
    const account = await api.mail.getAccount()
    const composing = get().composing ?? (account.configured ? keptDraft(account.user) : null)
    set({ account: account.configured ? account : null, loadedAccount: true, composing })
    if (account.configured) await get().refresh()
  },
  async saveAccount(config) {
    const answer = await api.mail.saveAccount(config)
    if (!answer.ok) {
      set({ error: answer.error })
      return answer
    }
    set({ account: answer.account, error: null })
    void get().refresh()
    return { ok: true }
  },
  testAccount: (config) => api.mail.testAccount(config),
  async disconnect() {
    await api.mail.clearAccount()
    set({ account: null, messages: [], ...nothingOpen, error: null, hasMore: false, nextCursor: null, total: 0 })
  },

  // ── the list ───────────────────────────────────────────────────────────────
  async refresh() {
    if (!get().account) return
    set({ loadingList: true, error: null })
    try {
      const page = await api.mail.list(PAGE)
      if (!page.ok) return set({ error: page.error })
      const { items: messages, hasMore, nextCursor, total } = page
      set({ messages, hasMore, nextCursor, total })
    } catch (error) {
      set({ error: said(error, 'The mailbox did not answer.') })
    } finally {
      set({ loadingList: false })
    }
  },
  async loadMore() {
    const { account, loadingMore, loadingList, hasMore, nextCursor } = get()
    if (!account || loadingMore || loadingList || !hasMore || nextCursor === null) return
    set({ loadingMore: true, error: null })
    try {
      const page = await api.mail.list(PAGE, nextCursor)
      if (!page.ok) return set({ error: page.error })
      set(({ messages }) => {
        const known = new Set(messages.map(({ uid }) => uid))
        const merged = newestFirst([...messages, ...page.items.filter(({ uid }) => !known.has(uid))])
        // After a refresh meanwhile, what lies between is still to come.
        if (get().nextCursor !== nextCursor) return { messages: merged }
        return { messages: merged, hasMore: page.hasMore, nextCursor: page.nextCursor, total: page.total }
      })
    } catch (error) {
      set({ error: said(error, 'The mailbox did not answer.') })
    } finally {
      set({ loadingMore: false })
    }
  },

  // ── one message ────────────────────────────────────────────────────────────
  openMessage(uid) {
    const read = async () => {
      set({ loadingOpen: true, openUid: uid, error: null, replyDraft: null, draftUid: null, loadingDraft: false })
      const isWanted = () => get().openUid === uid && get().loadingOpen
      // What is stored here shows at once, while the server's copy is on its way.
      api.mail
        .storedThread({ mode: 'one', uids: [uid] })
        .then((stored) => {
          const item = get().messages.find((one) => one.uid === uid)
          const found = stored.ok ? stored.messages[0] : undefined
          if (found?.bodyText == null || !isWanted()) return
          set({
            open: {
              ...{
                uid,
                fromName: found.fromName,
                fromAddress: found.fromAddress,
                to: found.toText,
                subject: found.subject,
                date: found.date,
              },
              ...{ text: found.bodyText, html: null, messageId: item?.messageId ?? null, references: item?.references ?? [] },
              attachments: found.attachments.map(({ filename, contentType, sizeBytes: size }) => ({ filename, contentType, size })),
              ...{ toAddresses: [], ccAddresses: [], replyTo: null },
            },
          })
        })
        .catch(() => {})
      try {
        const answer = await api.mail.get(uid)
        if (!isWanted()) return
        if (!answer.ok) return set({ error: answer.error, loadingOpen: false })
        set(({ messages }) => ({
          open: answer.message,
          loadingOpen: false,
          messages: messages.map((one) => (one.uid === uid ? { ...one, seen: true } : one)),
        }))
        api.mail.markSeen(uid).catch(() => {})
      } catch (error) {
        if (isWanted()) set({ error: said(error, 'That message could not be opened.'), loadingOpen: false })
      }
    }
    reading = read()
    return reading
  },
  closeMessage: () => set({ ...nothingOpen, replyDraft: null, draftUid: null, loadingDraft: false }),
  async archive(uid) {
    const message = get().messages.find((one) => one.uid === uid)
    set(({ messages, open, openUid, loadingOpen }) => ({
      messages: messages.filter((one) => one !== message),
      open: open?.uid === uid ? null : open,
      loadingOpen: loadingOpen && openUid !== uid,
    }))
    const answer = await api.mail.archive(uid).catch((error: unknown) => ({ ok: false as const, error: said(error, '') }))
    if (answer.ok) return answer
    const error = answer.error || 'Could not archive that message.'
    set(({ messages }) => ({ error, messages: message ? newestFirst([...messages.filter((one) => one.uid !== uid), message]) : messages }))
    return { ok: false, error }
  },

  // ── writing ────────────────────────────────────────────────────────────────
  send: (mail) => api.mail.send(mail),
  startCompose: (composing = {}) => set({ composing }),
  closeCompose() {
    forgetDraft()
    set({ composing: null })
  },
  keepWritten(draft, written) {
    if (get().composing !== draft) return
    const composing = { ...draft, written }
    keepDraft(get().account?.user ?? '', composing)
    set({ composing })
  },
  replyToOpen(all) {
    const { open, account } = get()
    return open && replyTo(open, all, account?.email || account?.user || '')
  },
  async replyWhenRead(all) {
    const uid = get().openUid
    await reading
    const { open, openUid, replyToOpen } = get()
    return open?.uid === uid && openUid === uid ? replyToOpen(all) : null
  },
  async suggestReply(message) {
    const { uid, subject, date, messageId, references, fromName, fromAddress, text: body } = message
    set({ loadingDraft: true, replyDraft: null, draftUid: uid })
    const from = fromAddress ? `${fromName} <${fromAddress}>` : fromName || 'Unknown sender'
    const earlier = collectThreadTrail({ uid, subject, date, messageId, inReplyTo: null, references }, get().messages)
    const answers = await Promise.all(earlier.map((one) => api.mail.get(one.uid).catch(() => null)))
    const trail = answers.flatMap((answer) =>
      answer?.ok
        ? { from: answer.message.fromAddress || answer.message.fromName, date: answer.message.date, body: answer.message.text }
        : [],
    )
    const replyDraft = await api.mail
      .suggestReply({ subject, from, body }, trail)
      .catch((error: unknown) => ({ ok: false as const, error: said(error, 'Could not draft a reply.') }))
    if (get().draftUid === uid) set({ replyDraft, loadingDraft: false })
  },
}))
Object.assign(window, { __zvMail: useMailStore })
