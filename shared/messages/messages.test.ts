import { expect, test } from 'vitest'
import type { TeamMessage } from '../service/messages.ts'
import { formatMeetingBriefMessage, parseMeetingBriefMessage } from './brief.ts'
import { appendIncomingMessage, applyReaction, changeMessage, deletedMessage, type HeldMessages, joinMessages } from './merge.ts'

const message = (id: string, createdAt: number, more: Partial<TeamMessage> = {}): TeamMessage => ({
  id,
  conversationId: 'c',
  fromAccount: 'ada',
  body: id,
  attachment: null,
  parentId: null,
  replyCount: 0,
  reactions: [],
  proposals: [],
  createdAt,
  editedAt: null,
  deletedAt: null,
  ...more,
})
const held: HeldMessages = { messagesByConv: { c: [message('a', 1), message('c', 3)] }, threadsByParent: { a: [] } }
const idsOf = (state: HeldMessages, conversation = 'c') => state.messagesByConv[conversation]?.map(({ id }) => id)

test('a message that comes late stands at its time, and one that comes twice stands once', () => {
  const late = appendIncomingMessage(held, 'c', message('b', 2))
  expect(idsOf(late)).toEqual(['a', 'b', 'c'])
  expect(appendIncomingMessage(late, 'c', message('b', 2))).toBe(late)
  expect(idsOf(appendIncomingMessage(held, 'new', message('x', 1)), 'new')).toEqual(['x'])
})

test('a reply counts once, in its thread and at the message above it', () => {
  const reply = message('r', 5, { parentId: 'a' })
  const state = appendIncomingMessage(appendIncomingMessage(held, 'c', reply), 'c', reply)
  expect(state.threadsByParent.a).toEqual([reply])
  expect(state.messagesByConv.c?.map(({ id, replyCount }) => [id, replyCount])).toEqual([
    ['a', 1],
    ['c', 0],
  ])
  const unloaded = appendIncomingMessage(held, 'c', message('r', 5, { parentId: 'c' }))
  expect(unloaded.threadsByParent).toEqual(held.threadsByParent)
  expect(unloaded.messagesByConv.c?.[1]?.replyCount).toBe(1)
})

test('a reaction goes with its last account, also one in a thread', () => {
  const reaction = { conversationId: 'c', messageId: 'r', emoji: '👍', accountId: 'ada' }
  const state = appendIncomingMessage(held, 'c', message('r', 5, { parentId: 'a' }))
  const liked = applyReaction(state, { ...reaction, added: true })
  expect(liked.threadsByParent.a?.[0]?.reactions).toEqual([{ emoji: '👍', accountIds: ['ada'] }])
  expect(applyReaction(liked, { ...reaction, added: true })).toEqual(liked)
  expect(applyReaction(liked, { ...reaction, added: false }).threadsByParent.a?.[0]?.reactions).toEqual([])
})

test('what is deleted keeps its place and its reactions, and nothing else', () => {
  const state = changeMessage(held, { conversationId: 'c', messageId: 'a' }, (one) => deletedMessage(one, 9))
  expect(state.messagesByConv.c?.[0]).toEqual({ ...message('a', 1), body: '', deletedAt: 9 })
})

test('an earlier page joins without doubles', () => {
  const later = [message('b', 2), message('c', 3)]
  expect(joinMessages([message('a', 1), message('b', 2)], later).map(({ id }) => id)).toEqual(['a', 'b', 'c'])
  expect(joinMessages([message('b', 2)], later)).toBe(later)
})

test('a meeting brief comes back as it went, and nothing else counts as one', () => {
  const brief = { title: 'Kiln: & more', summary: 'We fire on Monday.\n\nTom loads.', seriesId: 's/1', meetingId: 'm 2' }
  expect(parseMeetingBriefMessage(formatMeetingBriefMessage(brief))).toEqual(brief)
  expect(parseMeetingBriefMessage('📋 Meeting brief — x')).toBeNull()
  expect(parseMeetingBriefMessage('Look: ombrix://brief/s')).toBeNull()
})
