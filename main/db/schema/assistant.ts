// The assistant's conversations, and what agents proposed and what became of it.
import { ORG } from './core.ts'
import { type Db, ensureTable } from './tools.ts'

export function ensureConversationSchema(db: Db): void {
  ensureTable(db, 'ai_chat_conversations', {
    columns: `id TEXT PRIMARY KEY, task_id TEXT, title TEXT NOT NULL DEFAULT '', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL`,
    later: {
      org_id: ORG,
      linked_desks_json: 'TEXT',
      context_json: 'TEXT',
      mode: "TEXT NOT NULL DEFAULT 'chat'",
      web_search: 'INTEGER NOT NULL DEFAULT 1',
    },
  })
  ensureTable(db, 'ai_chat_messages', {
    columns: `id TEXT PRIMARY KEY, conversation_id TEXT NOT NULL, role TEXT NOT NULL, content TEXT NOT NULL DEFAULT '', ts INTEGER NOT NULL,
      proposals_json TEXT, applied_json TEXT, created_at INTEGER NOT NULL`,
    later: {
      sources_json: 'TEXT',
      question_json: 'TEXT',
      trace_json: 'TEXT',
      mentions_json: 'TEXT',
      blocks_json: 'TEXT',
      grounding_json: 'TEXT',
    },
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_ai_chat_conversations_org ON ai_chat_conversations(org_id, updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_ai_chat_messages_conversation ON ai_chat_messages(conversation_id, ts);
  `)
}

export function ensureAgentSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS agent_invocations (id TEXT PRIMARY KEY, agent_slug TEXT NOT NULL, agent_name TEXT NOT NULL, node_id TEXT,
      node_label TEXT NOT NULL DEFAULT '', root_path TEXT NOT NULL DEFAULT '[]', reply TEXT NOT NULL DEFAULT '', proposals TEXT NOT NULL DEFAULT '[]',
      conversation_turn INTEGER NOT NULL DEFAULT 1, conversation_key TEXT NOT NULL DEFAULT '', invoked_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_agent_invocations_slug ON agent_invocations(agent_slug);
    CREATE INDEX IF NOT EXISTS idx_agent_invocations_node ON agent_invocations(node_id);
    CREATE INDEX IF NOT EXISTS idx_agent_invocations_conv ON agent_invocations(conversation_key);
    CREATE INDEX IF NOT EXISTS idx_agent_invocations_invoked_at ON agent_invocations(invoked_at DESC);
    CREATE TABLE IF NOT EXISTS agent_outcomes (id TEXT PRIMARY KEY, invocation_id TEXT NOT NULL REFERENCES agent_invocations(id) ON DELETE CASCADE,
      agent_slug TEXT NOT NULL, proposal_id TEXT NOT NULL, proposal_kind TEXT NOT NULL,
      action TEXT NOT NULL CHECK (action IN ('applied', 'dismissed', 'undone')), created_entity_ref TEXT, at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_agent_outcomes_inv ON agent_outcomes(invocation_id);
    CREATE INDEX IF NOT EXISTS idx_agent_outcomes_slug ON agent_outcomes(agent_slug);
    CREATE INDEX IF NOT EXISTS idx_agent_outcomes_action ON agent_outcomes(action);
    CREATE INDEX IF NOT EXISTS idx_agent_outcomes_at ON agent_outcomes(at);
  `)
}
