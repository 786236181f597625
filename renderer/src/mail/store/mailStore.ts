// The mailbox as this window has loaded it, the message that is open, and what is being written.
import type {
  InboxItem,
  InboxPage,
  MailAccount,
  MailAccountDraft,
  MailMessage,
  OutgoingMail,
  ReplyDraft,
  SendResult,
} from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { onOrgSwitch } from '../../lib/stores/organisations.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { isWritingOn } from '../../lib/writingOn.ts'
import {
  type ComposeDraft,
  forgetAside,
  forgetDraft,
  type KeptMail,
  keepDraft,
  keptDraft,
  mailAside,
  putAside,
  takeSending,
  type WrittenMail,
} from '../compose/keptDraft.ts'
import { conversationOf, readLetter, readStored } from './letters.ts'
import { replyTo } from './reply.ts'
import { collectThreadTrail, groupMailThreads, threadOf } from './threads.ts'

type Done = { ok: true } | { ok: false; error: string }

interface MailState {
  account: MailAccount | null
  loadedAccount: boolean
  /** Why it is not known whether a mailbox is connected. */
  accountError: string | null
  /** Newest first. */
  messages: InboxItem[]
  open: MailMessage | null
  /** The message that was asked for last, whether it is there yet or not. */
  openUid: number | null
  loadingList: boolean
  loadingOpen: boolean
  error: string | null
  /** Why the list is the one kept on this computer; null while the server answers. */
  unreached: string | null
  /** Grows with every message that leaves the inbox or comes back. */
  moves: number
  hasMore: boolean
  nextCursor: number | null
  loadingMore: boolean
  total: number
  /** In the whole inbox, as the server counts; null until it has. */
  unread: number | null
  composing: ComposeDraft | null
  /** What is on its way, whether its dialog still shows or not. */
  sending: WrittenMail | null
  /** What was begun and set aside, oldest first. */
  aside: readonly KeptMail[]
  replyDraft: ReplyDraft | null
  draftUid: number | null
  loadingDraft: boolean

  loadAccount(): Promise<void>
  saveAccount(config: MailAccountDraft): Promise<Done>
  testAccount(config: MailAccountDraft): Promise<Done>
  disconnect(): Promise<void>
  refresh(): Promise<void>
  /** Looks for news without a sign of it. What was loaded further down stays. */
  look(): Promise<void>
  loadMore(): Promise<void>
  openMessage(uid: number): Promise<void>
  closeMessage(): void
  send(mail: OutgoingMail): Promise<SendResult>
  /** The whole conversation of the message, as one step to undo. */
  archive(uid: number): Promise<Done>
  /** Into the inbox again, from wherever it was moved to, with all of its conversation that lies there. */
  bringBack(uid: number): Promise<Done>
  startCompose(draft?: ComposeDraft): void
  closeCompose(): void
  /** For a dialog that goes because the user went elsewhere: it shows again with what was written. */
  keepWritten(draft: ComposeDraft, written: WrittenMail): void
  /** Closes the dialog; what was written waits above the list. */
  keepForLater(draft: ComposeDraft, written: WrittenMail): void
  /** Closes the dialog; one step to undo. */
  discard(draft: ComposeDraft, written: WrittenMail): void
  writeOn(id: string): void
  /** It opens in Mail, or waits there when something else is being written. */
  comeBack(user: string, draft: KeptMail['draft']): KeptMail
  replyToOpen(all: boolean): ComposeDraft | null
  /** The same once the whole message is there: the copy on this computer does not say who else got it and where answers go. */
  replyWhenRead(all: boolean): Promise<ComposeDraft | null>
  suggestReply(message: MailMessage): Promise<void>
}

const PAGE = 40
const said = (error: unknown, otherwise: string) => (error instanceof Error && error.message) || otherwise
const newestFirst = (messages: InboxItem[]) => messages.sort((a, b) => b.date - a.date)
const nothingOpen = { open: null, openUid: null, loadingOpen: false }
/** Numbers of messages name others in another mailbox: one that stays on the screen would be archived there. */
const emptyMailbox = {
  messages: [],
  ...nothingOpen,
  error: null,
  unreached: null,
  hasMore: false,
  nextCursor: null,
  total: 0,
  unread: null,
}

let reading: Promise<void> = Promise.resolve()
// A listing that was on its way while these were done does not know of it yet.
const gone = new Set<number>()
const read = new Set<number>()
export const asRead = (items: readonly InboxItem[]): InboxItem[] =>
  items.map((item) => (read.has(item.uid) ? { ...item, seen: true } : item))
export function asDone(items: readonly InboxItem[]): InboxItem[] {
  for (const { uid, seen } of items) if (seen) read.delete(uid)
  return asRead(items.filter(({ uid }) => !gone.has(uid)))
}

type Answer<T> = ({ ok: true } & T) | { ok: false; error: string }
const settled = <T>(call: Promise<Answer<T>>, otherwise: string): Promise<Answer<T>> =>
  call.catch((error: unknown) => ({ ok: false, error: said(error, otherwise) }))
const listPage = (before?: number) => settled<InboxPage>(api.mail.list(PAGE, before), 'The mailbox did not answer.')
const pageOf = ({ items, hasMore, nextCursor, total, unread }: InboxPage) => {
  return { messages: asDone(items), hasMore, nextCursor, total, unread: unread ?? null }
}
/** The newest page, above what was loaded further down. */
function withOlder(page: InboxPage, shown: readonly InboxItem[]): Partial<ReturnType<typeof pageOf>> {
  const fresh = pageOf(page)
  const known = new Set(shown.map(({ uid }) => uid))
  const older = shown.filter(({ uid }) => page.nextCursor !== null && uid < page.nextCursor)
  // Without a common message there may be others between the two.
  if (!older.length || !page.items.some(({ uid }) => known.has(uid))) return fresh
  return { messages: newestFirst([...fresh.messages, ...older]), total: fresh.total, unread: fresh.unread }
}
const listStored = (before?: number) => settled<InboxPage>(api.mail.listStored(PAGE, before), 'The stored mail could not be read.')

export const useMailStore = createWindowStore<MailState>((set, get) => ({
  account: null,
  loadedAccount: false,
  accountError: null,
  messages: [],
  ...nothingOpen,
  loadingList: false,
  error: null,
  unreached: null,
  moves: 0,
  hasMore: false,
  nextCursor: null,
  loadingMore: false,
  total: 0,
  unread: null,
  composing: null,
  sending: null,
  aside: [],
  replyDraft: null,
  draftUid: null,
  loadingDraft: false,

  // ── the account ────────────────────────────────────────────────────────────
  async loadAccount() {
    set({ accountError: null })
    const account = await api.mail.getAccount().catch((error: unknown) => said(error, 'The application did not answer.'))
    if (typeof account === 'string') return set({ accountError: account })
    const { composing: begun, loadedAccount } = get()
    const kept = account.configured && !(begun && loadedAccount) ? keptDraft(account.user) : null
    const sending = kept && takeSending()
    // Its place is needed for what is written by now.
    if (kept && begun) setAside(account.user, kept, sending)
    const composing = begun ?? (sending ? null : kept)
    const aside = account.configured ? mailAside(account.user) : []
    set({ account: account.configured ? account : null, loadedAccount: true, composing, aside })
    if (kept && sending && !begun) void afterSending(sending, kept, account.user)
    if (account.configured) await get().refresh()
  },
  async saveAccount(config) {
    const answer = await api.mail.saveAccount(config)
    if (!answer.ok) {
      set({ error: answer.error })
      return answer
    }
    const before = get().account
    const isSame = before?.host === answer.account.host && before.user === answer.account.user
    gone.clear()
    read.clear()
    set({ ...(!isSame && emptyMailbox), account: answer.account, aside: mailAside(answer.account.user), error: null, unreached: null })
    void get().refresh()
    return { ok: true }
  },
  testAccount: (config) => api.mail.testAccount(config),
  async disconnect() {
    await api.mail.clearAccount()
    set({ account: null, ...emptyMailbox })
  },

  // ── the list ───────────────────────────────────────────────────────────────
  async refresh() {
    if (!get().account) return
    set({ loadingList: true, error: null })
    // The server may take its time, or be out of reach.
    const kept = get().messages.length ? null : await listStored()
    if (kept?.ok && kept.items.length) set(pageOf(kept))
    const page = await listPage()
    if (!page.ok) return set({ loadingList: false, unreached: page.error })
    set(({ messages }) => ({ loadingList: false, unreached: null, ...withOlder(page, kept ? [] : messages) }))
  },
  async look() {
    const { account, loadingList, loadingMore } = get()
    if (!account || loadingList || loadingMore) return
    const page = await listPage()
    const now = get()
    if (now.account !== account || now.loadingList || now.loadingMore) return
    if (!page.ok) return set({ unreached: page.error })
    set({ unreached: null, ...withOlder(page, now.messages) })
  },
  async loadMore() {
    const { account, loadingMore, loadingList, hasMore, nextCursor, unreached } = get()
    if (!account || loadingMore || loadingList || !hasMore || nextCursor === null) return
    set({ loadingMore: true, error: null })
    const live = unreached ? null : await listPage(nextCursor)
    if (live?.ok === false) set({ unreached: live.error })
    const page = live?.ok ? live : await listStored(nextCursor)
    set({ loadingMore: false })
    if (!page.ok) return set({ error: page.error })
    set(({ messages }) => {
      const known = new Set(messages.map(({ uid }) => uid))
      const merged = newestFirst([...messages, ...asDone(page.items).filter(({ uid }) => !known.has(uid))])
      // After a refresh meanwhile, what lies between is still to come.
      if (get().nextCursor !== nextCursor) return { messages: merged }
      return { messages: merged, hasMore: page.hasMore, nextCursor: page.nextCursor, total: page.total }
    })
  },

  // ── one message ────────────────────────────────────────────────────────────
  openMessage(uid) {
    const open = async () => {
      set({ loadingOpen: true, openUid: uid, error: null, replyDraft: null, draftUid: null, loadingDraft: false })
      const isWanted = () => get().openUid === uid && get().loadingOpen
      // What is stored here shows at once, while the server's copy is on its way.
      const stored = readStored(uid, get().messages).then((message) => {
        if (message && isWanted()) set({ open: message })
      })
      const answer = await settled(api.mail.get(uid), 'That message could not be opened.')
      await stored
      if (!isWanted()) return
      if (!answer.ok) {
        // Without the server the stored text is all there is, and the list says so already.
        const isKnown = get().unreached !== null && get().open?.uid === uid
        return set({ error: isKnown ? null : answer.error, loadingOpen: false })
      }
      read.add(uid)
      set(({ messages }) => ({
        open: answer.message,
        loadingOpen: false,
        messages: messages.map((one) => (one.uid === uid ? { ...one, seen: true } : one)),
      }))
      if (!answer.message.folder) void settled(api.mail.markSeen(uid), '').then(({ ok }) => ok || read.delete(uid))
    }
    reading = open()
    return reading
  },
  closeMessage: () => set({ ...nothingOpen, replyDraft: null, draftUid: null, loadingDraft: false }),
  async archive(uid) {
    const { messages, open } = get()
    const subject = [...messages, open].find((one) => one?.uid === uid)?.subject ?? 'the message'
    const listed = threadOf(groupMailThreads(messages), uid)?.messages ?? []
    const whole = conversationOf(uid, messages).then((letters) => letters.flatMap((one) => (one.away ? [] : one.uid)))
    let { taken: uids, ...answer } = await takeOut([...new Set([uid, ...listed.map((one) => one.uid)])], whole)
    if (!uids.length) return answer
    recordUndoWithToast({
      label: `Archived “${subject}”${uids.length > 1 ? ` · ${uids.length} messages` : ''}`,
      toastIcon: 'archive',
      undo: async () => {
        uids = await putAllBack(uids)
      },
      redo: async () => {
        const again = await takeOut(uids)
        if (!again.ok) throw new Error(again.error)
      },
    })
    return answer
  },
  async bringBack(uid) {
    const { open, messages } = get()
    const folder = open?.uid === uid ? open.folder : undefined
    const whole = folder ? conversationOf(uid, messages) : Promise.resolve([])
    const others = (await whole).filter((one) => one.away && one.uid !== uid)
    const answer = await putBack(uid)
    if (!answer.ok) set({ error: answer.error })
    else await get().look()
    if (!answer.ok || !others.length) return answer
    // A conversation is archived as a whole. What was thrown away of it stays where it is.
    const places = await Promise.all(others.map((one) => settled(api.mail.get(one.uid), '')))
    const along = others.filter((_, at) => places[at]?.ok && places[at].message.folder === folder)
    if (along.length) await putAllBack(along.map((one) => one.uid)).catch((error) => set({ error: said(error, '') }))
    return answer
  },

  // ── writing ────────────────────────────────────────────────────────────────
  send: (mail) => api.mail.send(mail),
  startCompose(composing = {}) {
    const { account } = get()
    if (account && composing.written) keepDraft(account.user, composing)
    set({ composing })
  },
  closeCompose() {
    forgetDraft(get().account?.user ?? '')
    set({ composing: null })
  },
  keepWritten(draft, written) {
    if (get().composing !== draft) return
    const composing = { ...draft, written }
    keepDraft(get().account?.user ?? '', composing)
    set({ composing })
  },
  keepForLater(draft, written) {
    const { account, aside } = get()
    const one = putAside(account?.user ?? '', { ...draft, written })
    forgetDraft(one.user)
    set({ composing: null, aside: [...aside, one] })
  },
  discard(draft, written) {
    const user = get().account?.user ?? ''
    let kept = { ...draft, written }
    let back: KeptMail | null = null
    get().closeCompose()
    recordUndoWithToast({
      label: written.subject ? `Discarded “${written.subject}”` : 'Discarded the message',
      toastIcon: 'delete',
      undo: async () => {
        back = get().comeBack(user, kept)
      },
      redo: async () => {
        const { composing, aside, closeCompose } = get()
        if (back) forgetAside(back.id)
        set({ aside: aside.filter(({ id }) => id !== back?.id) })
        if (!composing || composing !== back?.draft) return
        // With what was written since.
        kept = { ...kept, written: keptDraft(user)?.written ?? written }
        closeCompose()
      },
    })
  },
  writeOn(id) {
    const { composing, aside } = get()
    const one = aside.find((kept) => kept.id === id)
    if (!one || composing) return
    keepDraft(one.user, one.draft)
    forgetAside(id)
    set({ composing: one.draft, aside: aside.filter((kept) => kept !== one) })
  },
  comeBack(user, draft) {
    const one = putAside(user, draft)
    if (get().account?.user === user) {
      set({ aside: [...get().aside, one] })
      // Who writes something else by then finds it above the letters.
      if (!isWritingOn()) get().writeOn(one.id)
    }
    return one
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
    const known = await conversationOf(uid, get().messages)
    const earlier = collectThreadTrail({ uid, subject, date, messageId, inReplyTo: null, references }, known)
    const letters = await Promise.all(earlier.map(readLetter))
    const trail = letters.flatMap((one) => (one ? { from: one.fromAddress || one.fromName, date: one.date, body: one.text } : []))
    const replyDraft = await api.mail
      .suggestReply({ subject, from, body }, trail)
      .catch((error: unknown) => ({ ok: false as const, error: said(error, 'Could not draft a reply.') }))
    if (get().draftUid === uid) set({ replyDraft, loadingDraft: false })
  },
}))

/** One that has gone meanwhile doesn't wait. */
function setAside(user: string, draft: KeptMail['draft'], sending: string | null): void {
  const { id } = putAside(user, draft)
  forgetDraft(user)
  if (!sending) return
  void api.mail.outcomeOf(sending).then((outcome) => {
    if (outcome !== 'gone') return
    forgetAside(id)
    useMailStore.setState(({ aside }) => ({ aside: aside.filter((one) => one.id !== id) }))
  })
}

/** The window ended while this was being sent: nobody is to send it twice, or to take it for sent. */
async function afterSending(id: string, draft: KeptMail['draft'], user: string): Promise<void> {
  const outcome = await api.mail.outcomeOf(id).catch(() => 'begun' as const)
  const { to } = draft.written
  forgetDraft(user)
  if (outcome === 'gone') return showNotice({ text: `Your message to ${to} was sent.`, icon: 'send' })
  useMailStore.getState().comeBack(user, draft)
  if (outcome === 'begun') {
    const text = `OmbrixDesk ended while your message to ${to} was being sent. Check your sent mail before you send it again.`
    showNotice({ text, icon: 'warning' })
  }
}

/** Each organisation has a mailbox of its own. */
onOrgSwitch(() => {
  const { loadedAccount, loadAccount, account, composing } = useMailStore.getState()
  if (!loadedAccount) return
  gone.clear()
  read.clear()
  // What is being written from a mailbox is kept with it.
  useMailStore.setState({ account: null, loadedAccount: false, composing: account ? null : composing, ...emptyMailbox })
  return loadAccount()
})

/** Those of the list leave it at once, before it is known which others belong to them. The first refusal ends it. */
async function takeOut(listed: readonly number[], whole: Promise<number[]> | null = null): Promise<Done & { taken: number[] }> {
  const { messages: all, open: read } = useMailStore.getState()
  const letters = all.filter(({ uid }) => listed.includes(uid))
  for (const uid of listed) gone.add(uid)
  useMailStore.setState(({ messages, open, openUid, loadingOpen }) => ({
    messages: messages.filter((one) => !letters.includes(one)),
    open: open && listed.includes(open.uid) ? null : open,
    loadingOpen: loadingOpen && (openUid === null || !listed.includes(openUid)),
  }))
  const uids = [...new Set([...listed, ...((await whole) ?? [])])]
  for (const uid of uids) gone.add(uid)
  const taken: number[] = []
  for (const uid of uids) {
    const answer = await settled(api.mail.archive(uid), 'Could not archive that message.')
    if (!answer.ok) {
      const left = uids.filter((one) => !taken.includes(one))
      for (const one of left) gone.delete(one)
      const back = letters.filter((one) => left.includes(one.uid))
      useMailStore.setState(({ messages, moves, open, openUid }) => ({
        error: answer.error,
        ...(read && !open && openUid === read.uid && left.includes(read.uid) && { open: read }),
        moves: moves + 1,
        messages: newestFirst([...messages.filter((one) => !left.includes(one.uid)), ...back]),
      }))
      return { ...answer, taken }
    }
    taken.push(uid)
  }
  useMailStore.setState(({ moves, total }) => ({ error: null, moves: moves + 1, total: Math.max(0, total - taken.length) }))
  return { ok: true, taken }
}

async function putBack(uid: number): Promise<Answer<{ uid: number }>> {
  const answer = await settled(api.mail.bringBack(uid), 'The message could not be brought back.')
  if (!answer.ok) return answer
  gone.delete(uid)
  useMailStore.setState(({ moves, open, openUid }) => ({
    moves: moves + 1,
    ...(open?.uid === uid && openUid === uid && { open: { ...open, uid: answer.uid, folder: undefined }, openUid: answer.uid }),
  }))
  return answer
}

/** Answers their new numbers. */
async function putAllBack(uids: readonly number[]): Promise<number[]> {
  const back: number[] = []
  let refused: string | null = null
  for (const uid of uids) {
    const answer = await putBack(uid)
    if (answer.ok) back.push(answer.uid)
    else refused = answer.error
  }
  await useMailStore.getState().look()
  if (refused !== null && !back.length) throw new Error(refused)
  if (refused !== null) useMailStore.setState({ error: refused })
  return back
}

Object.assign(window, { __zvMail: useMailStore })
