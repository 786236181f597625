// What an agent has written, as a change of the widget that it writes into.
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { newId } from '../../../shared/newId.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { widgetDisplayTitle } from '../lib/widgetFrame/lookups.ts'

const TEXTS = new Set(['sticky', 'note', 'markdown', 'card', 'page'])
/** A text about the writing, where the writing itself belongs. */
const NARRATES =
  /^\W*(?:i(?:['’]ve| have) (?:written|drafted)\b|here(?:['’]s| is) an?\b|[^\n.]*(?:\bready to edit\b|\bsaved to the linked page\b))/i

const OWN = 'agent-write-'
export const isOwnWriting = ({ id }: ChatProposal): boolean => id.startsWith(OWN)

export const takesWriting = ({ kind, content }: Pick<Widget, 'kind' | 'content'>): boolean =>
  TEXTS.has(kind) || (kind === 'doc' && content.trim() !== '')

/** "narrates": it is no text to save. Null: the widget takes none, or there is none. */
export function proposeWrite(
  target: Widget,
  text: string,
  operation: 'append' | 'replace',
  agentTitle: string,
): ChatProposal | 'narrates' | null {
  if (!text.trim() || !takesWriting(target)) return null
  if (NARRATES.test(text)) return 'narrates'
  const common = {
    id: OWN + newId(),
    label: widgetDisplayTitle(target),
    reason: `${agentTitle || 'The agent'} wrote this for it.`,
  }
  return target.kind === 'doc'
    ? { ...common, kind: 'edit-document', documentId: target.content.trim(), body: text, operation }
    : { ...common, kind: 'update-widget', widgetId: target.id, content: text, operation }
}
