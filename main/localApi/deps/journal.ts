// Every write of an outside program is noted in the history of events, under its own name.
import { cutText } from '../../../shared/cutText.ts'
import { emitObjectEvent } from '../../db/events.ts'
import { sqlValue } from '../../db/statements.ts'

/** A report answers with its whole text, and an event has a limit. */
const MOST_SUMMARY = 500

export interface AgentWrite {
  tool: string
  objectId: string | null
  summary: string
  /** The name of the token. */
  client?: string
  actor?: 'agent:mcp' | 'agent:api'
}

/** So that the desk shows that something on it has changed. */
const deskOf = (objectId: string): string | null =>
  sqlValue<[string, string], string | null>(
    `SELECT task_id FROM widgets WHERE id = ?
     UNION ALL SELECT CASE kind WHEN 'task' THEN id ELSE parent_id END FROM nodes WHERE id = ?`,
  ).get(objectId, objectId) ?? null

export function recordAgentWrite({ tool, objectId, summary, client, actor = 'agent:mcp' }: AgentWrite): void {
  emitObjectEvent({
    eventType: 'ObjectWrittenByAgent',
    category: 'user',
    objectId,
    deskId: objectId && deskOf(objectId),
    currentState: { tool, client: client ?? null },
    changeSummary: cutText(summary, MOST_SUMMARY),
    actor,
  })
}
