import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessageDraft } from '../../../shared/assistant/types.ts'
import { setActiveOrgId } from '../../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { indexIsWritten, searchChunks } from '../../knowledge/chunks/index.ts'
import {
  appendMessage,
  createConversation,
  deleteConversation,
  getConversation,
  linkConversationDesk,
  listConversations,
  setConversationMode,
  setMessageApplied,
} from './conversations.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 })
})
afterEach(() => {
  vi.useRealTimers()
  workspace.end()
})
const later = () => vi.setSystemTime(Date.now() + 1000)
const say = (id: string, content: string, more: Partial<ChatMessageDraft> = {}) =>
  appendMessage(id, { role: 'user', content, ts: Date.now(), ...more })

test('the latest conversation comes first, and applying a card moves none', () => {
  const first = createConversation({ title: ' One ', mode: 'discovery', context: { kind: 'workspace', label: 'Home' } })
  later()
  const second = createConversation(null)
  later()
  const proposals = [{ id: 'task-1', kind: 'create-task', title: 'A' } as const]
  const message = say(first.id, 'x'.repeat(130), { proposals, applied: {}, grounding: { path: 'cloud', repaired: [], flagged: [] } })
  expect(message).toMatchObject({ proposals, applied: {}, sources: [], grounding: null })
  later()
  const applied = { 'task-1': { message: 'Made', target: null, appliedAt: 5, createdId: 'n' } }
  setMessageApplied(second.id, message.id, applied)
  expect(getConversation(first.id)?.messages[0]?.applied).toEqual({})
  setMessageApplied(first.id, message.id, applied)
  expect(getConversation(first.id)?.messages[0]?.applied).toEqual(applied)
  expect(listConversations()).toEqual([
    { ...first, title: 'One', updatedAt: Date.now() - 1000, messageCount: 1, preview: 'x'.repeat(120) },
    { ...second, messageCount: 0 },
  ])
  workspace.db.exec("UPDATE ai_chat_messages SET proposals_json = '{\"broken', role = 'robot'")
  expect(getConversation(first.id)?.messages[0]).toMatchObject({ role: 'assistant', proposals: [] })
})

test('another organisation neither sees nor changes them', () => {
  const { id } = createConversation({ webSearch: true })
  setActiveOrgId('team')
  setConversationMode(id, 'discovery')
  deleteConversation(id)
  expect([listConversations(), getConversation(id), linkConversationDesk(id, 'd')]).toEqual([[], null, null])
  expect(() => say(id, 'Hi')).toThrow('Conversation not found for the active workspace.')
  setActiveOrgId(null)
  expect(getConversation(id)?.meta).toMatchObject({ mode: 'chat', webSearch: true })
})

test('desks are linked once, the primary one first', () => {
  const { id } = createConversation(null)
  expect(['a', 'b', 'a'].map((desk) => linkConversationDesk(id, desk))).toEqual([['a'], ['a', 'b'], ['a', 'b']])
  expect(linkConversationDesk(id, 'b', true)).toEqual(['b', 'a'])
})

test('what was said is found again, until the conversation is deleted', async () => {
  const { id } = createConversation(null)
  say(id, 'Where do the puffins breed?')
  await indexIsWritten()
  const found = () => searchChunks('puffins', { orgId: 'personal', sourceType: 'chat' }).map(({ sourceId }) => sourceId)
  expect(found()).toEqual([id])
  deleteConversation(id)
  await indexIsWritten()
  expect([found(), listConversations()]).toEqual([[], []])
})
