import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parseChatJson } from '../../../shared/assistant/parseReply.ts'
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

test('what is stored with a message is read field by field', () => {
  const { id } = createConversation(null)
  const actions = [
    { kind: 'create-page', title: 'Route', sections: [{ heading: 'Day 1', body: 'Up.' }], reason: 'Asked for' },
    { kind: 'create-table', id: 'costs', title: 'Costs', columns: ['Item', { label: 'Price', type: 'number' }], rows: [{ Item: 'Tent' }] },
    { kind: 'create-widget-file', widgetKind: 'table', title: 'T', columns: ['A'], rows: [[1]], outline: [{ label: 'x' }] },
    { kind: 'add-subtask', title: 'A', parentId: null },
    { kind: 'schedule-event', title: 'A', startMs: 1, durationMinutes: 2 },
    { kind: 'update-task', taskId: 't', dueDate: null },
    { kind: 'arrange-widgets' },
    { kind: 'open-url', url: 'https://kiln.example' },
  ]
  const proposals = parseChatJson(JSON.stringify({ reply: '', actions }))?.proposals ?? []
  const { id: message } = say(id, 'All of them', { proposals })
  const read = () => getConversation(id)?.messages.find((one) => one.id === message)
  expect(read()?.proposals).toEqual(proposals)
  expect(proposals).toHaveLength(actions.length)

  const strange = [
    null,
    4,
    { kind: 'create-task', title: 'No id' },
    { id: 'x', kind: 'fly' },
    { id: 'y', kind: 'create-table', title: 'T' },
  ]
  workspace.db.exec(`UPDATE ai_chat_messages SET proposals_json = '${JSON.stringify([...strange, proposals[3]])}',
    applied_json = '{"a": 3, "b": {"message": 4, "target": {"kind": "moon", "id": "m"}}}', sources_json = '[{"n": "1"}, {"n": 1, "docId": "d"}]',
    trace_json = '{"startedAt": 5, "tools": "none", "sources": null}', mentions_json = '{"kind": "desk"}', blocks_json = '[{"type": "cards"}]',
    question_json = '{"prompt": "Which?", "options": ["One"]}'`)
  workspace.db.exec(`UPDATE ai_chat_conversations SET context_json = '{"label": {}}'`)
  expect(read()).toMatchObject({
    proposals: [proposals[3]],
    applied: { b: { message: '', target: null, appliedAt: 0 } },
    sources: [{ n: 1, docId: 'd', title: '', docType: '', snippet: '' }],
    trace: { startedAt: 5, status: 'done', tools: [], sources: [], error: null },
    mentions: [],
    blocks: [],
    question: null,
  })
  expect(getConversation(id)?.meta.context).toBeNull()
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
