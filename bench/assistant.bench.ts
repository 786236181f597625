// The assistant in a workspace of a few years of use: until a question leaves, while an answer streams, and its past conversations.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { listConversations } from '../main/ai/chat/conversations.ts'
import { prepareChatCall } from '../main/ai/chat/prepare.ts'
import { createChatStreamConsumer } from '../main/ai/chat/streamConsumer.ts'
import { DESK_INDEX_WIDGET_CAP, fitTaskBlock } from '../main/ai/prompt/index.ts'
import { closeDb, getDb } from '../main/db/database.ts'
import { createWidget } from '../main/db/widgets.ts'
import { sweepDocumentChunks, sweepWidgetChunks } from '../main/knowledge/chunks/index.ts'
import { median, type Row } from './row.ts'
import { makeWorkspace } from './workspace.ts'

export const title = 'Assistant'

function streamAnswer(): void {
  const text = JSON.stringify({
    reply: 'word and more '.repeat(1429),
    actions: [{ kind: 'create-page', title: 'P', body: 'x '.repeat(30_000) }],
  })
  const consumer = createChatStreamConsumer({ onReply: () => {}, onTool: () => {}, onReplyDelta: () => {}, onActivity: () => {} })
  for (let at = 0; at < text.length; at += 4) consumer.push(text.slice(at, at + 4))
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  try {
    makeWorkspace(folder)
    await sweepDocumentChunks()
    await sweepWidgetChunks()
    for (let at = 0; at < DESK_INDEX_WIDGET_CAP; at++)
      createWidget({ taskId: 'desk-0', kind: 'note', title: `Note ${at}`, content: 'plan the river garden '.repeat(100), x: 0, y: 0 })
    getDb().exec(`
      WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 99999)
      INSERT INTO ai_chat_messages (id, conversation_id, role, content, ts, created_at)
        SELECT 'm' || i, 'c' || (i / 50), iif(i % 2, 'assistant', 'user'), 'What about number ' || i || '?', i, i FROM n;
      WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 1999)
      INSERT INTO ai_chat_conversations (id, title, created_at, updated_at) SELECT 'c' || i, 'Chat ' || i, i, i FROM n;`)
    const ask = () =>
      prepareChatCall({
        taskId: 'desk-0',
        messages: [{ role: 'user', content: 'What is the plan for the river garden?', ts: 1 }],
        webSearch: false,
      })
    return [
      { name: 'the first question until it leaves', value: await median(1, ask), unit: 'ms', target: 400 },
      { name: 'a further question until it leaves', value: await median(5, ask), unit: 'ms', target: 400 },
      {
        name: `fitting a desk of ${DESK_INDEX_WIDGET_CAP} widgets`,
        value: await median(9, () => fitTaskBlock('desk-0', 3000)),
        unit: 'ms',
        target: 30,
      },
      {
        name: 'an answer of 20,000 characters and an action of 60,000, in pieces of 4',
        value: await median(9, streamAnswer),
        unit: 'ms',
        target: 100,
      },
      { name: 'listing 2,000 conversations with 100,000 messages', value: await median(9, listConversations), unit: 'ms', target: 30 },
    ]
  } finally {
    closeDb()
    rmSync(folder, { recursive: true, force: true })
  }
}
