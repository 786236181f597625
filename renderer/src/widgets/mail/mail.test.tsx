import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { InboxItem, MailAccount, MailMessage, MailTag } from '../../../../shared/records/mail.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { parseMailThreadContent, splitQuotedHistory } from '../../../../shared/widgetContent/mailThread.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { useMailModalStore } from '../../lib/stores/mailModal.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMailTagStore } from '../../mail/index.ts'
import { effectiveRules, readMailFilter, rulesOfDesk } from './filterContent.ts'
import MailFilterWidget from './MailFilterWidget.tsx'
import MailThreadWidget, { MailMessageBody } from './MailThreadWidget.tsx'

afterEach(cleanup)

test('a pinned conversation survives whatever its content holds', () => {
  expect(parseMailThreadContent('{"uids":["1",2,2.5],"mode":"all","subject":""}')).toEqual({ mode: 'one', uids: [2] })
  expect(parseMailThreadContent('[')).toEqual({ mode: 'one', uids: [] })
})

test.each([
  ['Yes.\r\n\r\nOn Tue, 3 Mar 2026, Sam wrote:\r\n> No?', 'Yes.'],
  ['> quoted first\nand more', '> quoted first\nand more'],
  ['Look\nfrom: x\nFrom: Sam', 'Look\nfrom: x'],
  ['Look\n___________\nbelow', 'Look'],
])('%j shows %j', (text, main) => expect(splitQuotedHistory(text).main).toBe(main))

test('the history below an answer opens on a press', () => {
  render(<MailMessageBody body={'Yes.\n> No?\n> Sure?'} />)
  act(() => void fireEvent.click(screen.getByText('Show 2 more lines of quoted history')))
  screen.getByText(/> Sure\?/)
})

test('the text of a letter appears on its card once it is here', async () => {
  const letter = { uid: 1, fromName: 'Bo', fromAddress: '', toText: '', subject: 'Kiln', date: 0, seen: true, hasAttachments: false }
  const texts = [null, 'It is ready.']
  const textFor = (mode: string) => (mode === 'one' && texts.shift()) || null
  answerCalls({
    mail: { storedThread: ({ mode }) => ({ ok: true, messages: [{ ...letter, attachments: [], bodyText: textFor(mode) }] }) },
  })
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const widget = { id: 'w', taskId: 'd', kind: 'mail-thread', title: 'Kiln', content: '{"uids":[1]}' } as Widget
  render(<MailThreadWidget widget={widget} />)
  await screen.findByText(/has not been downloaded yet/)
  await act(() => vi.advanceTimersByTimeAsync(2000))
  screen.getByText('It is ready.')
  vi.useRealTimers()
})

test('a press on "Check for new replies" asks the mail server', async () => {
  const letter = (uid: number, bodyText: string) => ({
    uid,
    fromName: 'Bo',
    fromAddress: '',
    toText: '',
    subject: 'Kiln',
    date: uid,
    seen: true,
    hasAttachments: false,
    bodyText,
    attachments: [],
  })
  const messages = [letter(1, 'Is it ready?')]
  answerCalls({
    mail: {
      storedThread: ({ mode }) => ({ ok: true, messages: mode === 'one' ? messages.slice(0, 1) : [...messages] }),
      list() {
        messages.push(letter(2, 'And when?'))
        return { ok: true, items: [], hasMore: false, nextCursor: null, total: 2 }
      },
    },
  })
  render(<MailThreadWidget widget={{ id: 'w', kind: 'mail-thread', title: 'Kiln', content: '{"uids":[1],"mode":"thread"}' } as Widget} />)
  await screen.findByText('Is it ready?')
  fireEvent.click(screen.getByRole('button', { name: 'Check for new replies' }))
  await screen.findByText('And when?')
  // A letter that stands there alone tells of its answers too.
  cleanup()
  render(<MailThreadWidget widget={{ id: 'w', kind: 'mail-thread', title: 'Kiln', content: '{"uids":[1]}' } as Widget} />)
  await screen.findByText('Show the whole thread (2)')
})

test('a conversation from the mailbox of somebody else is not counted as empty', async () => {
  answerCalls({ mail: { storedThread: () => ({ ok: true, messages: [] }) } })
  const content = '{"uids":[1],"mode":"thread","subject":"Kiln","fromName":"Bo"}'
  render(<MailThreadWidget widget={{ id: 'w', kind: 'mail-thread', title: 'Kiln', content } as Widget} />)
  await screen.findByText(/It was pinned as “Kiln”/)
  screen.getByText('Bo')
  expect(screen.queryByText(/in this thread/)).toBeNull()
})

test('a card opens its own letter, and no other that has its number in another mailbox', async () => {
  const letter = { uid: 1, fromName: 'Bo', fromAddress: '', toText: '', subject: 'Kiln', date: 0, seen: true, hasAttachments: false }
  const own = { ...letter, attachments: [], bodyText: 'It is ready.' }
  const here = { messageId: 'another' }
  answerCalls({
    mail: {
      storedThread: ({ accountKey }) => ({ ok: true, messages: accountKey ? [own] : [] }),
      get: () => ({ ok: true, message: here as MailMessage }),
    },
  })
  const content = '{"uids":[1],"rootMessageId":"kiln","accountKey":"ann"}'
  render(<MailThreadWidget widget={{ id: 'w', kind: 'mail-thread', title: 'Kiln', content } as Widget} />)
  useViewStore.getState().goHome()
  fireEvent.click(await screen.findByText('Open in Mail'))
  await vi.waitFor(() => expect(useNoticeStore.getState().notice?.text).toBe('This message is not in the mailbox that is connected.'))
  expect(useViewStore.getState().view.kind).toBe('home')
  here.messageId = 'kiln'
  fireEvent.click(screen.getByText('Open in Mail'))
  await vi.waitFor(() => expect(useViewStore.getState().view).toEqual({ kind: 'mail', openUid: '1' }))
})

test('a desk that follows a tag shows what was tagged by hand too, and as read once it was read there', async () => {
  const tag = { id: 't', name: 'Craftsmen', nodeId: 'd', rules: {}, pinned: [7], excluded: [] } as unknown as MailTag
  const offer = { uid: 7, fromName: 'Pavel', fromAddress: '', subject: 'Offer', date: 0, seen: false } as InboxItem
  answerCalls({
    mail: {
      getAccount: () => ({ configured: true }) as MailAccount,
      list: () => ({ ok: true, items: [], hasMore: false, nextCursor: null, total: 1 }),
      listPart: (part) => ({ ok: true, count: 1, unread: 0, items: 'tagId' in part && part.tagId === 't' ? [{ ...offer }] : [] }),
    },
  })
  useMailTagStore.setState({ tags: [tag], loaded: true })
  render(<MailFilterWidget widget={{ id: 'w', taskId: 'd', kind: 'mail-filter', title: '', content: '{}' } as Widget} />)
  fireEvent.click(await screen.findByText('Offer'))
  screen.getByText('1 new')
  offer.seen = true
  useMailModalStore.getState().close()
  await vi.waitFor(() => expect(screen.queryByText('1 new')).toBeNull())
})

test('a desk has its own filter, else that of its tag, else its name', () => {
  const desk = { id: 'd', title: 'The Ridge St auction' }
  const tag = { name: 'Auction', nodeId: 'd', rules: { from: ['agent.example'] } } as unknown as MailTag
  const own = readMailFilter('{"rules":{"subject":["kiln"]}}').rules
  expect(effectiveRules(own, [tag], desk)).toMatchObject({ rules: { subject: ['kiln'] }, tag: null })
  expect(effectiveRules(null, [tag], desk)).toMatchObject({ rules: { from: ['agent.example'] }, tag })
  expect(effectiveRules(null, [], desk).rules).toEqual(rulesOfDesk('Ridge auction'))
})
