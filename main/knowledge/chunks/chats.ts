// Conversations with the assistant in the index of passages.
import { sql } from '../../db/statements.ts'
import { indexSource, removeSource, type Steps } from './store.ts'

interface Message {
  role: string
  content: string
}
interface Conversation {
  title: string
  roomId: string | null
  orgId: string
  updatedAt: number
}
const SPEAKERS: Readonly<Record<string, string>> = { user: 'You', assistant: 'Ombrix' }
const TITLE_FROM_TEXT = 60

export function chatTranscriptText(messages: readonly Message[]): string {
  return messages
    .filter(({ role, content }) => Object.hasOwn(SPEAKERS, role) && content.trim())
    .map(({ role, content }) => `${SPEAKERS[role]}: ${content.trim()}`)
    .join('\n\n')
}

export function* writeChatChunks(id: string): Steps<boolean> {
  const chat = sql<[string], Conversation>(
    'SELECT title, task_id AS roomId, org_id AS orgId, updated_at AS updatedAt FROM ai_chat_conversations WHERE id = ?',
  ).get(id)
  const messages = chat
    ? sql<[string], Message>('SELECT role, content FROM ai_chat_messages WHERE conversation_id = ? ORDER BY ts, rowid').all(id)
    : []
  const text = chatTranscriptText(messages)
  if (!chat || !text) {
    yield* removeSource('chat', id)
    return false
  }
  const preview = messages
    .find(({ role }) => role === 'user')
    ?.content.replace(/\s+/g, ' ')
    .trim()
    .slice(0, TITLE_FROM_TEXT)
  const title = chat.title.trim() || preview || 'Untitled chat'
  yield* indexSource({ ...chat, sourceType: 'chat', sourceId: id, title, text, sourceKind: 'chat' })
  return true
}
