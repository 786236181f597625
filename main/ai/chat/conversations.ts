// The user's conversations with the assistant, each organisation's for itself.

import type {
  ChatConversationDraft,
  ChatConversationMeta,
  ChatMessageDraft,
  ChatMode,
  StoredChatMessage,
  StoredChatRole,
  StoredConversation,
} from '../../../shared/assistant/types.ts'
import { newId } from '../../../shared/newId.ts'
import { isObject, parseJson, parseTextList } from '../../../shared/records/common.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql } from '../../db/statements.ts'
import { writeChatChunks } from '../../knowledge/chunks/chats.ts'
import { soon } from '../../knowledge/chunks/queue.ts'
import { type MessageParts, readApplied, readContext, readMessageParts } from './storedMessage.ts'

const PREVIEW = 120

interface ConversationRow {
  id: string
  taskId: string | null
  title: string
  createdAt: number
  updatedAt: number
  context: string | null
  linkedDesks: string | null
  mode: string | null
  webSearch: number | null
  messageCount?: number
  preview?: string | null
}
const COLUMNS = `c.id, c.task_id AS taskId, c.title, c.created_at AS createdAt, c.updated_at AS updatedAt, c.context_json AS context,
  c.linked_desks_json AS linkedDesks, c.mode, c.web_search AS webSearch`

export const toChatMode = (mode: unknown): ChatMode => (mode === 'discovery' ? 'discovery' : 'chat')
export const toChatRole = (role: unknown): StoredChatRole => (role === 'user' || role === 'system' ? role : 'assistant')

function rowToMeta({ context, linkedDesks, mode, webSearch, messageCount, preview, ...row }: ConversationRow): ChatConversationMeta {
  return {
    ...row,
    context: readContext(parseJson(context)),
    ...(messageCount !== undefined && { messageCount }),
    ...(preview && { preview }),
    linkedDesks: parseTextList(linkedDesks).filter((id) => id),
    mode: toChatMode(mode),
    // Rows of older releases have none, and searched the web.
    webSearch: webSearch !== 0,
  }
}

export function listConversations(): ChatConversationMeta[] {
  return sql<[string], ConversationRow>(
    `SELECT ${COLUMNS}, (SELECT count(*) FROM ai_chat_messages m WHERE m.conversation_id = c.id) AS messageCount,
       (SELECT substr(m.content, 1, ${PREVIEW}) FROM ai_chat_messages m WHERE m.conversation_id = c.id AND m.role = 'user' ORDER BY m.ts LIMIT 1) AS preview
     FROM ai_chat_conversations c WHERE c.org_id = ? ORDER BY c.updated_at DESC, c.rowid DESC`,
  )
    .all(getActiveOrgId())
    .map(rowToMeta)
}

const ownRow = (id: string) =>
  sql<[string, string], ConversationRow>(`SELECT ${COLUMNS} FROM ai_chat_conversations c WHERE c.id = ? AND c.org_id = ?`).get(
    id,
    getActiveOrgId(),
  )
export const conversationOwnedByActiveOrg = (id: string): boolean => ownRow(id) !== undefined

type MessageRow = Pick<StoredChatMessage, 'id' | 'content' | 'ts'> & { role: string } & Record<keyof MessageParts, string | null>

const rowToMessage = ({ id, role, content, ts, ...parts }: MessageRow): StoredChatMessage => ({
  id,
  role: toChatRole(role),
  content,
  ts,
  ...readMessageParts({
    proposals: parseJson(parts.proposals),
    applied: parseJson(parts.applied),
    sources: parseJson(parts.sources),
    question: parseJson(parts.question),
    trace: parseJson(parts.trace),
    mentions: parseJson(parts.mentions),
    blocks: parseJson(parts.blocks),
    grounding: parseJson(parts.grounding),
  }),
})

export function getConversation(id: string): StoredConversation | null {
  const row = ownRow(id)
  if (!row) return null
  const messages = sql<[string], MessageRow>(
    `SELECT id, role, content, ts, proposals_json AS proposals, applied_json AS applied, sources_json AS sources, question_json AS question,
       trace_json AS trace, mentions_json AS mentions, blocks_json AS blocks, grounding_json AS grounding
     FROM ai_chat_messages WHERE conversation_id = ? ORDER BY ts, rowid`,
  ).all(id)
  return { meta: rowToMeta(row), messages: messages.map(rowToMessage) }
}

export function createConversation(draft: ChatConversationDraft | null): ChatConversationMeta {
  const { taskId = null, title = '', context = null, mode, webSearch } = draft ?? {}
  const id = newId()
  const now = Date.now()
  sql(`INSERT INTO ai_chat_conversations (id, org_id, task_id, title, created_at, updated_at, context_json, mode, web_search)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`).run(
    id,
    getActiveOrgId(),
    taskId,
    String(title).trim(),
    now,
    now,
    json(readContext(context)),
    toChatMode(mode),
    Number(webSearch === true),
  )
  return rowToMeta(ownRow(id) as ConversationRow)
}

function writeOwn(id: string, column: 'mode' | 'web_search' | 'linked_desks_json', value: unknown): void {
  sql(`UPDATE ai_chat_conversations SET ${column} = ?, updated_at = ? WHERE id = ? AND org_id = ?`).run(
    value,
    Date.now(),
    id,
    getActiveOrgId(),
  )
}
export const setConversationMode = (id: string, mode: unknown): void => writeOwn(id, 'mode', toChatMode(mode))
export const setConversationWebSearch = (id: string, on: boolean): void => writeOwn(id, 'web_search', Number(on))

/** Search reads the conversation again, or forgets it when it is gone. */
const readAgain = (id: string) => soon(`chat ${id}`, () => writeChatChunks(id))

const json = (value: unknown): string | null => {
  const isEmpty = value == null || (Array.isArray(value) ? !value.length : isObject(value) && !Object.keys(value).length)
  return isEmpty ? null : JSON.stringify(value)
}

export function appendMessage(conversationId: string, draft: ChatMessageDraft): StoredChatMessage {
  const id = newId()
  const now = Date.now()
  const { proposals, applied, sources, question, trace, mentions, blocks, grounding } = draft
  const parts = readMessageParts({ proposals, applied, sources, question, trace, mentions, blocks, grounding })
  const row: MessageRow = {
    id,
    role: toChatRole(draft.role),
    content: typeof draft.content === 'string' ? draft.content : '',
    ts: typeof draft.ts === 'number' ? draft.ts : now,
    proposals: json(parts.proposals),
    applied: json(parts.applied),
    sources: json(parts.sources),
    question: json(parts.question),
    trace: json(parts.trace),
    mentions: json(parts.mentions),
    blocks: json(parts.blocks),
    grounding: json(parts.grounding),
  }
  inTransaction(() => {
    if (!conversationOwnedByActiveOrg(conversationId)) throw new Error('Conversation not found for the active workspace.')
    sql(`INSERT INTO ai_chat_messages (id, conversation_id, role, content, ts, proposals_json, applied_json, sources_json, question_json,
        trace_json, mentions_json, blocks_json, grounding_json, created_at)
      VALUES (@id, @conversationId, @role, @content, @ts, @proposals, @applied, @sources, @question, @trace, @mentions, @blocks, @grounding, @now)`).run(
      { ...row, conversationId, now },
    )
    sql('UPDATE ai_chat_conversations SET updated_at = ? WHERE id = ?').run(now, conversationId)
  })
  readAgain(conversationId)
  return rowToMessage(row)
}

/** Leaves the conversation's place in the list alone. */
export function setMessageApplied(conversationId: string, messageId: string, applied: StoredChatMessage['applied']): void {
  if (!conversationOwnedByActiveOrg(conversationId)) return
  sql('UPDATE ai_chat_messages SET applied_json = ? WHERE id = ? AND conversation_id = ?').run(
    json(readApplied(applied)),
    messageId,
    conversationId,
  )
}

/** The first desk is the primary one. */
export function linkConversationDesk(id: string, deskId: string, makePrimary = false): string[] | null {
  const row = ownRow(id)
  if (!row) return null
  const linked = parseTextList(row.linkedDesks).filter((desk) => desk)
  const others = linked.filter((desk) => desk !== deskId)
  const next = makePrimary ? [deskId, ...others] : linked.includes(deskId) ? linked : [...linked, deskId]
  writeOwn(id, 'linked_desks_json', JSON.stringify(next))
  return next
}

export function deleteConversation(id: string): void {
  inTransaction(() => {
    if (!conversationOwnedByActiveOrg(id)) return
    sql('DELETE FROM ai_chat_messages WHERE conversation_id = ?').run(id)
    sql('DELETE FROM ai_chat_conversations WHERE id = ?').run(id)
    readAgain(id)
  })
}
