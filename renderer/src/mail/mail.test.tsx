import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PERSONAL_ORG_ID } from '../../../shared/records/common.ts'
import type { InboxItem, MailAccount, MailMessage, MailTag } from '../../../shared/records/mail.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { useMailModalStore } from '../lib/stores/mailModal.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { splitAddresses } from './compose/addresses.ts'
import { answerOpen } from './compose/answerOpen.ts'
import { ComposeDialog } from './compose/ComposeDialog.tsx'
import { type ComposeDraft, keptDraft } from './compose/keptDraft.ts'
import MailView from './MailView.tsx'
import { InboxTriagePanel } from './organise/InboxTriagePanel.tsx'
import { MailTagEditor } from './organise/MailTagEditor.tsx'
import { Invitation } from './reading/Invitation.tsx'
import MailMessageModal from './reading/MailMessageModal.tsx'
import { asRead, useMailStore } from './store/mailStore.ts'
import { replyTo } from './store/reply.ts'
import { carriesTag, suggestSenderTags } from './store/tagStore.ts'
import { collectThreadTrail, groupMailThreads } from './store/threads.ts'

const item = (uid: number, more: Partial<InboxItem> = {}): InboxItem => ({
  ...{ uid, fromName: `Sender ${uid}`, fromAddress: `s${uid}@example.org`, subject: `Mail ${uid}`, date: uid * 1000 },
  ...{ seen: false, flagged: false, hasAttachments: false, messageId: `<${uid}@x>`, inReplyTo: null, references: [] },
  ...{ unsubscribe: null, oneClickUnsubscribe: false },
  ...more,
})
const message = (uid: number, more: Partial<MailMessage> = {}): MailMessage => ({
  ...{ uid, fromName: 'Bo', fromAddress: 'bo@example.org', to: '', subject: `Mail ${uid}`, date: 0, text: 'One\nTwo', html: null },
  ...{ attachments: [], messageId: `<${uid}@x>`, references: ['<r@x>'], toAddresses: [], ccAddresses: [], replyTo: null },
  ...more,
})

const sender = { name: '', sendingHost: '', sendingPort: 0 }
let core: FakeCore
const first = useMailStore.getState()
beforeEach(() => {
  core = answerCalls({ mail: { storedThread: () => ({ ok: true, messages: [] }), markSeen: () => ({ ok: true }) } })
  const account = { configured: true, host: 'h', port: 993, secure: true, user: 'ann', email: 'ann@example.org', ...sender }
  useMailStore.setState({ ...first, account, loadedAccount: true })
})
afterEach(cleanup)

test('messages are one conversation by what they answer, or as answers by their subject', () => {
  const threads = groupMailThreads([
    item(1, { subject: 'Kiln' }),
    item(2, { subject: 'Other words', inReplyTo: '<1@x>' }),
    item(3, { subject: 'AW: Re[2]: kiln' }),
    item(4, { subject: '(no subject)' }),
    item(5, { subject: '(no subject)' }),
    item(6, { subject: 'Lost', references: ['<gone@x>'] }),
    item(7, { subject: 'Re: Found', inReplyTo: '<gone@x>' }),
    item(8, { subject: 'Weekly news' }),
    item(9, { subject: 'Weekly news' }),
    item(2.5e6, { subject: 'Re: Kiln' }),
  ])
  expect(threads.map(({ id, messages }) => [id, messages.map(({ uid }) => uid)])).toEqual([
    ['<2500000@x>', [2.5e6]],
    ['<9@x>', [9]],
    ['<8@x>', [8]],
    ['<6@x>', [6, 7]],
    ['<5@x>', [5]],
    ['<4@x>', [4]],
    ['<1@x>', [1, 2, 3]],
  ])
})

test('a draft knows what was said before, and nothing that came later', () => {
  const all = [item(1), item(2, { inReplyTo: '<1@x>' }), item(3, { references: ['<2@x>'] }), item(4, { inReplyTo: '<3@x>' }), item(5)]
  const noHeaders = item(0, { messageId: null, subject: 'RE: Mail 3' })
  expect(collectThreadTrail(all[2] as InboxItem, [...all, noHeaders]).map(({ uid }) => uid)).toEqual([0, 1, 2])
})

test('an answer to all leaves out the user and goes where the sender wants it', () => {
  const given = message(1, {
    toAddresses: ['ANN@example.org', 'cy@example.org'],
    ccAddresses: ['cy@example.org', 'dee@example.org', 'list@example.org'],
    replyTo: 'list@example.org',
  })
  expect(replyTo(given, true, 'ann@example.org')).toMatchObject({
    to: ['list@example.org'],
    cc: ['cy@example.org', 'dee@example.org'],
    subject: 'Re: Mail 1',
    references: ['<r@x>', '<1@x>'],
    text: expect.stringContaining('wrote:\n> One\n> Two\n'),
  })
})

test('an answer to an endless letter is short enough to be kept', () => {
  const quoteOf = (text: string) => replyTo(message(1, { text }), false, 'ann@example.org').text?.split('wrote:\n')[1]
  expect(quoteOf('12345678\n'.repeat(20_000))).toBe(`${'> 12345678\n'.repeat(11_111)}> …\n`)
  expect(quoteOf('x'.repeat(200_000))).toBe(`> ${'x'.repeat(100_000)}\n> …\n`)
})

test('an answer to a letter of one’s own goes on to those it went to', () => {
  const given = message(1, {
    fromAddress: 'Ann@example.org',
    toAddresses: ['cy@example.org', 'ann@example.org'],
    ccAddresses: ['dee@example.org'],
  })
  expect(replyTo(given, true, 'ann@example.org')).toMatchObject({ to: ['cy@example.org'], cc: ['dee@example.org'] })
  expect(replyTo(message(1, { toAddresses: ['ann@example.org'] }), false, 'ann@example.org')).toMatchObject({ to: ['Bo <bo@example.org>'] })
})

test('without the server the mail of this computer shows, and new mail comes without a press', async () => {
  const page = (...uids: number[]) => ({
    ok: true as const,
    items: uids.map((uid) => item(uid)),
    hasMore: true,
    nextCursor: uids.at(-1) ?? null,
    total: 9,
  })
  core.answer({
    mail: { list: () => ({ ok: false, error: 'No answer.' }), listStored: (_?: number, before = 9) => page(before - 1, before - 2) },
  })
  const { refresh, loadMore, look } = useMailStore.getState()
  const shown = () => useMailStore.getState().messages.map(({ uid }) => uid)
  await refresh()
  await loadMore()
  expect([shown(), useMailStore.getState().unreached]).toEqual([[8, 7, 6, 5], 'No answer.'])
  core.answer({ mail: { list: () => page(9, 8, 7) } })
  await look()
  expect([shown(), useMailStore.getState().unreached]).toEqual([[9, 8, 7, 6, 5], null])
  // Whoever answers a letter further down goes on there.
  await refresh()
  expect(shown()).toEqual([9, 8, 7, 6, 5])
})

test('a message that was opened counts as read wherever it is listed', async () => {
  core.answer({ mail: { get: (uid: number) => ({ ok: true, message: message(uid) }) } })
  await useMailStore.getState().openMessage(7)
  expect(asRead([item(7), item(8)]).map(({ seen }) => seen)).toEqual([true, false])
})

test('an archived message comes back by Undo, under its new number', async () => {
  const inbox = new Set([1, 2])
  core.answer({
    mail: {
      archive: (uid: number) => ({ ok: inbox.delete(uid) }) as { ok: true },
      bringBack: () => ({ ok: true, uid: [...inbox.add(3)].length + 1 }),
      list: () => ({ ok: true, items: [...inbox].map((uid) => item(uid)), hasMore: false, nextCursor: null, total: 2 }),
    },
  })
  await useMailStore.getState().refresh()
  await useMailStore.getState().archive(1)
  expect(useUndoStore.getState().toast?.label).toBe('Archived “Mail 1”')
  await useUndoStore.getState().undo()
  expect(useMailStore.getState().messages.map(({ uid }) => uid)).toEqual([2, 3])
  await useUndoStore.getState().redo()
  expect(core.argsOf('mail:archive')).toEqual([[1], [3]])
})

test('a message that could not be archived is still open, unless another one was opened meanwhile', async () => {
  let answer = (_: { ok: false; error: string }) => {}
  const refusal = { ok: false as const, error: 'No answer.' }
  core.answer({
    mail: {
      get: (uid: number) => ({ ok: true, message: message(uid) }),
      archive: () => new Promise((done) => (answer = done)) as never,
      conversations: () => ({ ok: true, items: [] }),
    },
  })
  useMailStore.setState({ messages: [item(1), item(2)] })
  const { openMessage, archive } = useMailStore.getState()
  for (const next of [1, 2]) {
    await openMessage(1)
    const archived = archive(1)
    expect(useMailStore.getState().open).toBeNull()
    await vi.waitFor(() => expect(core.argsOf('mail:archive')).toHaveLength(next))
    if (next === 2) await openMessage(2)
    answer(refusal)
    await archived
    expect(useMailStore.getState().open?.uid).toBe(next)
  }
})

test('a conversation is filed and comes back as a whole, with letters that the list has not loaded', async () => {
  const inbox = new Set([21, 22, 23])
  const letter = (uid: number) => item(uid, { subject: 'Terrace', references: uid === 21 ? [] : ['<21@x>'] })
  core.answer({
    mail: {
      conversations: () => ({ ok: true, items: [21, 22, 23].map((uid) => ({ ...letter(uid), away: uid === 21 })) }),
      archive: (uid: number) => ({ ok: inbox.delete(uid) }) as { ok: true },
      bringBack: (uid: number) => ({ ok: true, uid: [...inbox.add(uid + 10)].length && uid + 10 }),
      list: () => ({ ok: true, items: [23].filter((uid) => inbox.has(uid)).map(letter), hasMore: false, nextCursor: null, total: 3 }),
    },
  })
  await useMailStore.getState().refresh()
  await useMailStore.getState().archive(23)
  expect([...inbox]).toEqual([21])
  expect(useUndoStore.getState().toast?.label).toBe('Archived “Terrace” · 2 messages')
  await useUndoStore.getState().undo()
  expect([...inbox]).toEqual([21, 33, 32])
})

test('an archived conversation is moved back as a whole, but for what was thrown away', async () => {
  const folders = new Map([
    [51, 'Archive'],
    [52, 'Trash'],
    [53, 'Archive'],
  ])
  const items = [...folders.keys()].map((uid) => item(uid, { subject: 'Thursday', references: uid === 51 ? [] : ['<51@x>'], away: true }))
  core.answer({
    mail: {
      get: (uid: number) => ({ ok: true, message: message(uid, { folder: folders.get(uid) }) }),
      conversations: () => ({ ok: true, items }),
      bringBack: (uid: number) => ({ ok: folders.delete(uid), uid: uid + 10 }) as { ok: true; uid: number },
    },
  })
  await useMailStore.getState().openMessage(53)
  await useMailStore.getState().bringBack(53)
  expect([...folders.keys()]).toEqual([52])
  expect(useMailStore.getState().open).toMatchObject({ uid: 63, folder: undefined })
})

test('a draft is written from the letters before, also those that left the inbox long ago', async () => {
  const earlier = { ...item(41, { subject: 'Terrace', away: true }), toText: '', bodyText: 'It has 38 m².', attachments: [] }
  core.answer({
    mail: {
      conversations: () => ({ ok: true, items: [earlier, item(42, { references: ['<41@x>'] })] }),
      storedThread: () => ({ ok: true, messages: [earlier] }),
      suggestReply: () => ({ ok: true, reply: 'Yes.' }),
    },
  })
  await useMailStore.getState().suggestReply(message(42, { date: 42_000, messageId: '<42@x>', references: ['<41@x>'] }))
  expect(core.argsOf('mail:suggestReply')[0]?.[1]).toEqual([{ from: 's41@example.org', date: 41_000, body: 'It has 38 m².' }])
})

test('the message asked for last is the one that is read', async () => {
  const waiting = new Map<number, (answer: { ok: true; message: MailMessage }) => void>()
  core.answer({ mail: { get: (uid: number) => new Promise((done) => void waiting.set(uid, done)) as never } })
  const { openMessage } = useMailStore.getState()
  const both = [openMessage(1), openMessage(2)]
  for (const uid of [2, 1]) waiting.get(uid)?.({ ok: true, message: message(uid) })
  await Promise.all(both)
  expect(useMailStore.getState().open?.uid).toBe(2)
})

test('an answer waits for the whole message, and there is none to one that was archived meanwhile', async () => {
  const { openMessage, replyWhenRead, archive } = useMailStore.getState()
  const stored = { ...item(1), toText: '', bodyText: 'Short', attachments: [] }
  const waiting: ((answer: { ok: true; message: MailMessage }) => void)[] = []
  const arrive = (read: MailMessage) => waiting.pop()?.({ ok: true, message: read })
  core.answer({
    mail: {
      storedThread: () => ({ ok: true, messages: [stored] }),
      get: () => new Promise((done) => void waiting.push(done)) as never,
      archive: () => ({ ok: true }),
    },
  })
  void openMessage(1)
  await vi.waitFor(() => expect(useMailStore.getState().open?.text).toBe('Short'))
  const answer = replyWhenRead(true)
  arrive(message(1, { replyTo: 'list@example.org', ccAddresses: ['cy@example.org'] }))
  expect(await answer).toMatchObject({ to: ['list@example.org'], cc: ['cy@example.org'] })

  void openMessage(2)
  const late = replyWhenRead(false)
  await archive(2)
  arrive(message(2))
  expect(await late).toBeNull()
  expect(useMailStore.getState().open?.uid).toBe(1)
})

test('what is typed before the answer opens stands in it, and is no command', async () => {
  let arrive = (_answer: { ok: true; message: MailMessage }) => {}
  const archived = vi.fn(() => ({ ok: true as const }))
  core.answer({ mail: { get: () => new Promise((done) => (arrive = done)) as never, archive: archived } })
  void useMailStore.getState().openMessage(1)
  const answer = answerOpen(false)
  for (const key of ['H', 'a', 'x', 'Backspace', 'Enter', 'r']) fireEvent.keyDown(document.body, { key })
  arrive({ ok: true, message: message(1) })
  await answer
  const { composing } = useMailStore.getState()
  expect(composing?.written).toMatchObject({ to: 'Bo <bo@example.org>', text: `Ha\nr${composing?.text}` })
  expect(archived).not.toHaveBeenCalled()
  useMailStore.setState({ composing: null })
})

test('a letter whose answer was set aside is answered with that', async () => {
  core.answer({ mail: { get: (uid: number) => ({ ok: true, message: message(uid) }) } })
  const { openMessage, keepForLater } = useMailStore.getState()
  await openMessage(1)
  await answerOpen(false)
  const begun = useMailStore.getState().composing as ComposeDraft
  keepForLater(begun, { to: 'Bo', cc: '', bcc: '', subject: 'Re: Mail 1', text: 'Dear Bo' })
  await openMessage(2)
  await answerOpen(false)
  expect(useMailStore.getState().composing?.subject).toBe('Re: Mail 2')
  useMailStore.setState({ composing: null })
  await openMessage(1)
  await answerOpen(false)
  expect(useMailStore.getState()).toMatchObject({ composing: { written: { text: 'Dear Bo' } }, aside: [] })
  useMailStore.getState().closeCompose()
})

test('a refused archive brings back that message alone', async () => {
  useMailStore.setState({ messages: [item(3), item(2), item(1)] })
  core.answer({
    mail: {
      archive: () => {
        useMailStore.setState({ messages: [item(4), item(3)] })
        return { ok: false, error: 'No.' }
      },
    },
  })
  expect(await useMailStore.getState().archive(2)).toEqual({ ok: false, error: 'No.' })
  expect(useMailStore.getState().messages.map(({ uid }) => uid)).toEqual([4, 3, 2])
})

test('nothing is sent before it was confirmed, and every edit asks again', async () => {
  const send = vi.fn(() => ({ ok: true as const }))
  core.answer({ mail: { send } })
  const onClose = vi.fn()
  render(<ComposeDialog draft={{ to: ['bo'] }} onClose={onClose} onSent={() => {}} />)
  const press = () => act(async () => void fireEvent.click(screen.getByText(/^(Send|Confirm send)$/)))
  const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
  await press()
  screen.getByText('That does not look like an email address: bo')
  type('To', 'Bo <bo@example.org>; cy@example.org')
  await press()
  type('Message', 'Hello')
  await press()
  expect(send).not.toHaveBeenCalled()
  await press()
  expect(send).toHaveBeenCalledWith(expect.objectContaining({ to: ['Bo <bo@example.org>', 'cy@example.org'], text: 'Hello' }))
  expect(onClose).toHaveBeenCalled()
  expect(splitAddresses('"Lee, Bo" <bo@x.org>,\n a@x.org;; ')).toEqual(['"Lee, Bo" <bo@x.org>', 'a@x.org'])
  const column = ['a@x.org', 'b@x.org', 'Cy Lee <cy@x.org>', 'd@x.org <d@x.org>']
  expect(splitAddresses(column.join(' '))).toEqual(column)
  expect(splitAddresses('Ann ann@x.org; "E @ work" <e@x.org>; kim')).toEqual(['Ann ann@x.org', '"E @ work" <e@x.org>', 'kim'])
})

test('people who have written are found by their name, and an address that is written out stays as it is', async () => {
  const senders = [
    ['Helen Brackett', 'helen@x.org'],
    ['', 'info@a.com.au'],
    ['Priya Nair', 'priya@nairbooks.org'],
    ['Bo Lind', 'bo@x.org'],
  ]
  const items = senders.map(([fromName, fromAddress], at) => item(at, { fromName, fromAddress }))
  answerCalls({
    contacts: { list: () => [] },
    mail: { listStored: () => ({ ok: true, items, hasMore: false, nextCursor: null, total: 4 }) },
  })
  render(<ComposeDialog draft={{}} onClose={() => {}} onSent={() => {}} />)
  await act(async () => {})
  const to = screen.getByLabelText<HTMLInputElement>('To')
  const write = (value: string) => {
    fireEvent.change(to, { target: { value } })
    fireEvent.keyDown(to, { key: 'Tab' })
    return to.value
  }
  expect(write('brack')).toBe('Helen Brackett <helen@x.org>, ')
  expect(write('bo')).toBe('Bo Lind <bo@x.org>, ')
  expect(write('Helen Brackett <helen@x.org>, info@a.com')).toBe('Helen Brackett <helen@x.org>, info@a.com')
  // Nothing is left to choose: the key leads on.
  fireEvent.change(to, { target: { value: 'bo@x.org' } })
  expect([fireEvent.keyDown(to, { key: 'Tab' }), to.value]).toEqual([true, 'Bo Lind <bo@x.org>, '])
})

test('a message that is being written is still there after a look elsewhere, and after a restart', async () => {
  const quoted = '\n\nOn Monday, Bo wrote:\n> Hi\n'
  useMailStore.getState().startCompose({ to: ['bo@example.org'], subject: 'Re: Kiln', text: quoted })
  const show = () => {
    const draft = useMailStore.getState().composing
    return render(draft && <ComposeDialog draft={draft} onClose={() => {}} onSent={() => {}} />)
  }
  const { unmount } = show()
  fireEvent.change(screen.getByLabelText('Message'), { target: { value: `Dear Bo${quoted}` } })
  unmount()
  show()
  expect((screen.getByLabelText('Message') as HTMLTextAreaElement).selectionStart).toBe('Dear Bo'.length)
  expect([screen.getByLabelText('Message'), screen.getByLabelText('Subj')].map((field) => (field as HTMLInputElement).value)).toEqual([
    `Dear Bo${quoted}`,
    'Re: Kiln',
  ])
  cleanup()
  useMailStore.setState({ composing: null })
  const account = useMailStore.getState().account as MailAccount
  core.answer({ mail: { getAccount: () => account, list: () => ({ ok: false, error: 'Offline.' }) } })
  await useMailStore.getState().loadAccount()
  expect(useMailStore.getState().composing?.written?.text).toBe(`Dear Bo${quoted}`)
  useMailStore.getState().closeCompose()
  await useMailStore.getState().loadAccount()
  expect(useMailStore.getState().composing).toBeNull()
})

test.each([
  ['gone', undefined, 'Your message to bo@example.org was sent.'],
  ['begun', 'Dear Bo', expect.stringContaining('Check your sent mail')],
  [null, 'Dear Bo', undefined],
] as const)('a message that was being sent when the window ended: %s', async (outcome, words, told) => {
  const account = useMailStore.getState().account as MailAccount
  core.answer({
    mail: {
      getAccount: () => account,
      list: () => ({ ok: false, error: 'Offline.' }),
      send: () => new Promise(() => {}),
      outcomeOf: () => outcome,
    },
  })
  useMailStore.getState().startCompose({ to: ['bo@example.org'], subject: 'Kiln' })
  const draft = useMailStore.getState().composing
  const { unmount } = render(draft && <ComposeDialog draft={draft} onClose={() => {}} onSent={() => {}} />)
  fireEvent.change(screen.getByLabelText('Message'), { target: { value: 'Dear Bo' } })
  fireEvent.click(screen.getByText('Send'))
  fireEvent.click(await screen.findByText('Confirm send'))
  await waitFor(() => expect(core.argsOf('mail:send')).toHaveLength(1))
  unmount()
  useNoticeStore.getState().clear()
  useMailStore.setState({ ...first })
  await useMailStore.getState().loadAccount()
  const [[sent] = []] = core.argsOf('mail:send')
  await waitFor(() => expect(core.argsOf('mail:outcomeOf')).toEqual([[Object(sent).id]]))
  await act(async () => {})
  expect([useMailStore.getState().composing?.written?.text, useNoticeStore.getState().notice?.text]).toEqual([words, told])
  useMailStore.getState().closeCompose()
})

const written = (text: string) => ({ to: 'bo@example.org', cc: '', bcc: '', subject: '', text })
const inMail = () => {
  const { composing, aside } = useMailStore.getState()
  return [composing?.written?.text, aside.map(({ draft }) => draft.written.text)]
}

test('a letter stays with the mailbox that it was begun in, and with one that was begun before Mail had been opened', async () => {
  const account = useMailStore.getState().account as MailAccount
  const open = (orgId: string, user: string) => {
    const mail = { getAccount: () => ({ ...account, user }), list: () => ({ ok: false as const, error: 'Offline.' }) }
    core.answer({ mail, session: { setActiveOrg: (id: string) => id } })
    return useOrgStore.getState().setActive(orgId)
  }
  useMailStore.getState().startCompose({ written: written('From Ann') })
  await open('studio', 'zoe')
  expect(inMail()).toEqual([undefined, []])
  await open(PERSONAL_ORG_ID, 'ann')
  expect(inMail()).toEqual(['From Ann', []])
  await open('studio', 'zoe')
  useMailStore.getState().startCompose({ written: written('From Zoe') })
  await open(PERSONAL_ORG_ID, 'ann')
  expect(inMail()).toEqual([undefined, ['From Ann']])

  useMailStore.getState().startCompose({ written: written('Yesterday') })
  useMailStore.setState({ ...first, composing: { written: written('To a guest') } })
  await useMailStore.getState().loadAccount()
  expect(inMail()).toEqual(['To a guest', ['From Ann', 'Yesterday']])
  useMailStore.getState().closeCompose()
  localStorage.clear()
})

test('a letter that is on its way is not sent again by whoever comes back to it', async () => {
  let arrive = (_: { ok: true }) => {}
  core.answer({ mail: { send: () => new Promise((done) => (arrive = done)) as never } })
  const { startCompose, closeCompose } = useMailStore.getState()
  startCompose({ written: written('Dear Bo') })
  const show = () => {
    const draft = useMailStore.getState().composing
    return render(draft && <ComposeDialog draft={draft} onClose={closeCompose} onSent={() => {}} />)
  }
  const { unmount } = show()
  fireEvent.click(screen.getByText('Send'))
  fireEvent.click(screen.getByText('Confirm send'))
  unmount()
  show()
  expect(screen.getByText('Sending…').closest('button')?.disabled).toBe(true)
  fireEvent.change(screen.getByLabelText('Message'), { target: { value: 'Dear Bo, and Cy' } })
  expect((screen.getByLabelText('Message') as HTMLTextAreaElement).value).toBe('Dear Bo')
  await act(async () => arrive({ ok: true }))
  expect(useMailStore.getState().composing).toBeNull()
})

test('a draft of an AI is kept before anybody has changed it', async () => {
  const { startCompose, closeCompose } = useMailStore.getState()
  startCompose({ to: ['bo@example.org'], text: 'Drafted', aiDrafted: true })
  render(<ComposeDialog draft={useMailStore.getState().composing ?? {}} onClose={closeCompose} onSent={() => {}} />)
  await waitFor(() => expect(keptDraft('ann')?.written.text).toBe('Drafted'))
  closeCompose()
})

test('a letter that goes while one writes from another mailbox does not wait as unsent', async () => {
  const account = useMailStore.getState().account as MailAccount
  let arrive = (_: { ok: true }) => {}
  const open = (orgId: string, user: string) => {
    const mail = {
      getAccount: () => ({ ...account, user }),
      list: () => ({ ok: false as const, error: 'Offline.' }),
      outcomeOf: () => null,
      send: () => new Promise((done) => (arrive = done)) as never,
    }
    core.answer({ mail, session: { setActiveOrg: (id: string) => id } })
    return useOrgStore.getState().setActive(orgId)
  }
  await open(PERSONAL_ORG_ID, 'ann')
  const { startCompose, closeCompose } = useMailStore.getState()
  startCompose({ written: written('Dear Bo') })
  const { unmount } = render(<ComposeDialog draft={useMailStore.getState().composing ?? {}} onClose={closeCompose} onSent={() => {}} />)
  fireEvent.click(screen.getByText('Send'))
  fireEvent.click(screen.getByText('Confirm send'))
  const goes = arrive
  await open('studio', 'zoe')
  unmount()
  useMailStore.getState().startCompose({ written: written('From Zoe') })
  await act(async () => goes({ ok: true }))
  expect(inMail()).toEqual(['From Zoe', []])
  await open(PERSONAL_ORG_ID, 'ann')
  expect(inMail()).toEqual([undefined, []])
})

test('a reply that fails after its letter was closed waits beside the one that is being written', async () => {
  let fail = (_: { ok: false; error: string }) => {}
  const account = useMailStore.getState().account as MailAccount
  core.answer({
    mail: {
      get: () => ({ ok: true, message: message(1) }),
      getAccount: () => account,
      send: () => new Promise((done) => (fail = done)) as never,
    },
  })
  useMailStore.getState().startCompose({ written: written('Half a letter') })
  useMailModalStore.getState().open(1)
  render(<MailMessageModal />)
  fireEvent.click(await screen.findByText('Reply'))
  expect(document.activeElement).toBe(screen.getByLabelText('Your reply'))
  fireEvent.change(screen.getByLabelText('Your reply'), { target: { value: 'Friday suits me.' } })
  fireEvent.click(screen.getByText('Send'))
  fireEvent.click(screen.getByLabelText('Close'))
  await act(async () => fail({ ok: false, error: 'No line.' }))
  expect(inMail()).toEqual(['Half a letter', ['Friday suits me.']])
  useMailStore.getState().closeCompose()
  localStorage.clear()
})

test('an answer set aside lets another be written, and both are there after a restart', async () => {
  const account = useMailStore.getState().account as MailAccount
  core.answer({ mail: { getAccount: () => account, list: () => ({ ok: false, error: 'Offline.' }) } })
  const write = async (subject: string, text: string) => {
    useMailStore.getState().startCompose({ to: ['bo@example.org'], subject })
    const draft = useMailStore.getState().composing
    const { unmount } = render(draft && <ComposeDialog draft={draft} onClose={() => {}} onSent={() => {}} />)
    fireEvent.change(screen.getByLabelText('Message'), { target: { value: text } })
    fireEvent.keyDown(screen.getByLabelText('Message'), { key: 'Escape' })
    expect(usePromptStore.getState().req?.choices?.map(({ label }) => label)).toEqual(['Keep for later', 'Discard'])
    await act(async () => usePromptStore.getState().settle('keep'))
    unmount()
  }
  await write('Re: Kiln', 'Dear Bo')
  await write('Re: Clay', 'Dear Cy')
  useMailStore.setState({ ...first })
  await useMailStore.getState().loadAccount()
  const { composing, aside, writeOn } = useMailStore.getState()
  expect([composing, aside.map(({ draft }) => draft.written.subject)]).toEqual([null, ['Re: Kiln', 'Re: Clay']])
  writeOn(aside[0]?.id ?? '')
  const again = useMailStore.getState().composing
  const { unmount } = render(again && <ComposeDialog draft={again} onClose={() => {}} onSent={() => {}} />)
  // Only looked at: it goes back without a question.
  fireEvent.keyDown(screen.getByLabelText('Message'), { key: 'Escape' })
  unmount()
  expect([usePromptStore.getState().req, useMailStore.getState().aside.map(({ draft }) => draft.written.text)]).toEqual([
    null,
    ['Dear Cy', 'Dear Bo'],
  ])
  writeOn(useMailStore.getState().aside[1]?.id ?? '')
  useMailStore.setState({ ...first })
  await useMailStore.getState().loadAccount()
  const now = useMailStore.getState()
  expect([now.composing?.written?.text, now.aside.map(({ draft }) => draft.written.text)]).toEqual(['Dear Bo', ['Dear Cy']])
  now.closeCompose()
})

test.each([
  ['bo@example.org', 'Message'],
  ['bo', 'To'],
])('a new letter to "%s" that was set aside is written on in the field "%s"', (to, field) => {
  const written = { to, cc: '', bcc: '', subject: 'Kiln', text: 'Dear Bo' }
  render(<ComposeDialog draft={{ written }} onClose={() => {}} onSent={() => {}} />)
  expect(document.activeElement).toBe(screen.getByLabelText(field))
  if (field === 'Message') expect((document.activeElement as HTMLTextAreaElement).selectionStart).toBe('Dear Bo'.length)
})

test('a discarded message is there again after an undo, with its words', async () => {
  useMailStore.getState().startCompose({ to: ['bo@example.org'], subject: 'Re: Kiln', text: '' })
  const draft = useMailStore.getState().composing
  render(draft && <ComposeDialog draft={draft} onClose={() => {}} onSent={() => {}} />)
  fireEvent.change(screen.getByLabelText('Message'), { target: { value: 'Dear Bo' } })
  fireEvent.click(screen.getByText('Discard'))
  const { undo, redo, toast } = useUndoStore.getState()
  expect([useMailStore.getState().composing, toast?.label]).toEqual([null, 'Discarded “Re: Kiln”'])
  cleanup()
  const now = () => [useMailStore.getState().composing?.written?.text, useMailStore.getState().aside.length]
  await undo()
  expect(now()).toEqual(['Dear Bo', 0])
  await redo()
  expect(now()).toEqual([undefined, 0])
  // Another is being written by now: this one waits beside it.
  useMailStore.getState().startCompose({ subject: 'Clay' })
  await undo()
  expect([useMailStore.getState().composing?.subject, useMailStore.getState().aside[0]?.draft.written.text]).toEqual(['Clay', 'Dear Bo'])
  await redo()
  useMailStore.getState().closeCompose()
})

test('neither a drafted reply nor a press of Escape costs what was written over another screen', async () => {
  core.answer({
    mail: {
      get: () => ({ ok: true, message: message(1) }),
      getAccount: () => ({ configured: true, host: 'h', port: 993, secure: true, user: 'ann', email: '', ...sender }),
      suggestReply: () => ({ ok: true, reply: 'Dear Bo' }),
    },
  })
  useMailModalStore.getState().open(1)
  render(<MailMessageModal />)
  fireEvent.click(await screen.findByText('Reply'))
  const field = screen.getByLabelText('Your reply') as HTMLTextAreaElement
  fireEvent.change(field, { target: { value: 'Friday suits me.' } })
  fireEvent.click(screen.getByText('Draft with AI'))
  await vi.waitFor(() => expect(field.value).toBe('Dear Bo\n\nFriday suits me.'))
  fireEvent.keyDown(field, { key: 'Escape' })
  expect([useMailModalStore.getState().uid, usePromptStore.getState().req?.title]).toEqual([1, 'Discard your reply?'])
  // Another letter takes its place, and then this one comes back.
  const reply = async (uid: number, messageId: string) => {
    core.answer({ mail: { get: () => ({ ok: true, message: { ...message(uid), messageId } }) } })
    act(() => useMailModalStore.getState().open(uid))
    fireEvent.click(await screen.findByText('Reply'))
    return screen.getByLabelText('Your reply') as HTMLTextAreaElement
  }
  expect((await reply(2, 'two')).value).toBe('')
  fireEvent.change(await reply(3, 'three'), { target: { value: 'Monday' } })
  expect((await reply(2, 'two')).value).toBe('')
  const kept = await reply(3, 'three')
  expect([kept.value, kept.selectionStart]).toEqual(['Monday', 'Monday'.length])
  act(() => useMailModalStore.getState().close())
  expect((await reply(3, 'of another mailbox')).value).toBe('')
})

test('Escape closes a tag that nobody has changed, and what was written waits or is asked for', async () => {
  usePromptStore.setState({ req: null })
  const onClose = vi.fn()
  const open = () => {
    cleanup()
    render(<MailTagEditor tag={null} messages={[]} onClose={onClose} />)
    return screen.getByLabelText('Name') as HTMLInputElement
  }
  fireEvent.keyDown(open(), { key: 'Escape' })
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  fireEvent.change(open(), { target: { value: 'Patients' } })
  // Elsewhere by the palette, and back.
  expect(open().value).toBe('Patients')
  fireEvent.keyDown(screen.getByLabelText('Name'), { key: 'Escape' })
  expect([onClose.mock.calls.length, usePromptStore.getState().req?.title]).toEqual([1, 'Discard your changes?'])
  fireEvent.click(screen.getByText('Cancel'))
  expect(open().value).toBe('')
})

test('a hand-made decision about a tag holds against its rules', () => {
  const tag = (more: Partial<MailTag>) => ({ rules: { from: ['example.org'] }, pinned: [], excluded: [], ...more })
  expect(carriesTag(item(1), tag({}))).toBe(true)
  expect(carriesTag(item(1), tag({ excluded: [1], pinned: [1] }))).toBe(false)
  expect([1, 2].map((uid) => carriesTag(item(uid), tag({ rules: {}, pinned: [2] })))).toEqual([false, true])
})

test('frequent senders are suggested by their organisation, or by person where many share a domain', () => {
  const from = (address: string) => item(1, { fromAddress: address, fromName: 'Cy' })
  const addresses = ['a@acme.org', 'b@acme.org', 'c@acme.org', 'x@gmail.com', 'y@gmail.com', 'z@gmail.com', 'noreply@shop.org']
  const messages = [...addresses, 'noreply@shop.org', 'noreply@shop.org', 'cy@gmx.de', 'cy@gmx.de', 'cy@gmx.de'].map(from)
  messages.push(...['Ann@own.org', 'ann@own.org', 'ann@own.org'].map(from))
  expect(suggestSenderTags(messages, 'ann@own.org').map(({ name, from: terms, reason }) => [name, terms, reason])).toEqual([
    ['Acme', ['acme.org'], '3 messages from acme.org, 3 still unread'],
    ['Cy', ['cy@gmx.de'], '3 messages from Cy'],
  ])
})

test.each([
  ['accepted', '9:00 PM – 9:45 PM'],
  ['counter', '9:00 PM – 10:00 PM'],
] as const)('a guest’s answer says when one’s own meeting is, whatever end it names: %s', async (answer, when) => {
  const startMs = new Date(2040, 0, 8, 21).getTime()
  const event = { startMs, durationMin: 60, title: 'Planning', known: { startMs, durationMin: 45 } }
  const file = { cancelled: false, events: [event], dropped: [], answer: { name: 'Bo', answer }, isCut: false }
  core.answer({ mail: { readCalendarFile: () => ({ ok: true, file }) as never } })
  const choice = { uid: 1, filename: 'invite.ics', index: 0 }
  render(<Invitation file={choice} sender={{ fromName: 'Bo', fromAddress: 'bo@example.org' }} />)
  expect((await screen.findByText(/Planning/)).textContent?.replaceAll('\u202f', ' ')).toContain(when)
})

test('a tidy-up files what is accepted and says what failed', async () => {
  const mails = { 1: { subject: 'Rent', from: 'Bo' }, 2: { subject: 'Power', from: 'Cy' } }
  const suggestion = (uid: number) => ({ uid, action: 'file' as const, category: 'Bills', newCategory: true, reason: 'Paid' })
  core.answer({
    mail: {
      triage: () => ({ ok: true, plan: { suggestions: [1, 2].map(suggestion), newCategories: ['Bills'], rejected: [] }, mails }),
      createCategory: () => ({ ok: true, created: true, path: 'Bills' }),
      move: (uid) => (uid === 1 ? { ok: true } : { ok: false, error: 'It is gone.' }),
    },
  })
  const onChanged = vi.fn()
  render(<InboxTriagePanel onClose={() => {}} onChanged={onChanged} />)
  const all = await screen.findByText('File all 2')
  screen.getByText('Rent')
  await act(async () => void fireEvent.click(all))
  await screen.findByText('It is gone.')
  expect(onChanged).toHaveBeenCalledTimes(1)
  core.answer({ mail: { bringBack: (uid: number) => ({ ok: true, uid: uid + 10 }) } })
  await act(() => useUndoStore.getState().undo())
  expect(core.argsOf('mail:bringBack')).toHaveLength(1)
})

test('a key that is held archives one letter', () => {
  core.answer({ mailTags: { list: () => [] } })
  const archive = vi.fn(async () => ({ ok: false as const, error: '' }))
  useMailStore.setState({ messages: [item(1), item(2)], open: message(1), openUid: 1, archive })
  render(<MailView />)
  for (const repeat of [false, true, true]) fireEvent.keyDown(document.body, { key: 'a', repeat })
  expect(archive).toHaveBeenCalledOnce()
})

test('letters typed in a panel over the mail or beside it archive nothing', () => {
  core.answer({ mailTags: { list: () => [] } })
  const archive = vi.fn(async () => ({ ok: false as const, error: '' }))
  useMailStore.setState({ messages: [item(1), item(2)], open: message(1), openUid: 1, archive })
  render(
    <>
      <MailView />
      <div role="dialog">
        <button type="button">Over</button>
      </div>
      <aside>
        <button type="button">Beside</button>
      </aside>
    </>,
  )
  for (const place of ['Over', 'Beside']) fireEvent.keyDown(screen.getByText(place), { key: 'a' })
  expect(archive).not.toHaveBeenCalled()
})

test('a link to a letter opens it in Mail, also when it is pressed again', () => {
  core.answer({ mailTags: { list: () => [] } })
  const openMessage = vi.fn(async () => {})
  useMailStore.setState({ openMessage })
  act(() => useViewStore.getState().goMail('7'))
  render(<MailView />)
  expect(openMessage.mock.calls).toEqual([[7]])
  act(() => useViewStore.getState().goMail('7'))
  expect(openMessage.mock.calls).toEqual([[7], [7]])
  act(() => useViewStore.getState().goMail())
  expect(openMessage).toHaveBeenCalledTimes(2)
})
