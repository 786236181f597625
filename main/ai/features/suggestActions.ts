// After an answer: at most four things that could be made to act on it. The user applies each or none.
import { extractJson, parseLoosely } from '../../../shared/assistant/looseJson.ts'
import { makeProposalId, readProposal } from '../../../shared/assistant/parseReply.ts'
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isFieldType } from '../../../shared/fieldTypes.ts'
import { isObject } from '../../../shared/records/common.ts'
import { clockBlock } from '../prompt/facts.ts'
import { asOneLine, REASON_CONTRACT } from '../prompt/index.ts'
import { askModel, isReady, type Refused, withoutKey } from './askModel.ts'

const MOST = 4
const LISTED = 12
const ANSWER = 4000
const TAGS = 6
const LONGEST_EVENT = 480
const HALF_HOUR = 30
/** Columns of these point at something, which a proposal cannot know. */
const LINKED_TYPES: ReadonlySet<string> = new Set(['relation', 'doc-ref'])
const KINDS = new Set(['create-document', 'create-task', 'create-work-item', 'create-knowledge-entry', 'create-table', 'schedule-event'])

const system = (
  now: number,
) => `You are the OmbrixDesk workspace brain. The user asked a question and already got the answer. Now propose concrete things to CREATE that would genuinely help them act on it. The user approves each before anything is created.

Propose AT MOST 4. Prefer returning an empty list over a weak or generic suggestion. Never fabricate facts, numbers, names or dates: any content you put in a proposal must come from the question or your answer.

${REASON_CONTRACT}

Return ONLY a single JSON object, no prose and no code fences. Schema: {"actions":[ ... ]} where each action is exactly one of:
{"kind":"create-document","docType":"doc|sheet|slides|map|design","title":"Venue comparison","reason":"You have three offers and no page that sets them side by side"} (doc a written document, sheet a spreadsheet, slides a deck, map a diagram or flowchart, design a design canvas)
{"kind":"create-task","title":"Autumn fair","notes":"optional","reason":"This is a piece of work of its own"} (creates a new DESK — a whole workspace/canvas the user opens and works in. NOT a to-do, checklist entry, or action-item line; for line-items use create-todo-list)
{"kind":"create-table","title":"Suppliers","columns":[{"label":"Name","type":"text-short"},{"label":"Status","type":"single-select","options":["Asked","Booked"]}],"reason":"You are tracking several of them"} (type one of text-short, text-long, number, checkbox, single-select, multi-select, date; options for the select types)
{"kind":"create-knowledge-entry","title":"Kiln repair","body":"the real fact/decision to save","tags":["optional"],"reason":"You will need this again"}
{"kind":"schedule-event","title":"Call the venue","startMs":0,"durationMinutes":30,"reason":"The offer ends on Friday"} (only schedule when the user clearly wants time set aside, and put startMs, absolute epoch milliseconds, in the near future)

The current time is ${now} ms.
${clockBlock(new Date(now))}`

function readAction(action: unknown, at: number, now: number): ChatProposal | null {
  if (!isObject(action) || !KINDS.has(String(action.kind))) return null
  const given = { ...action }
  if (given.kind === 'create-table' && Array.isArray(given.columns))
    given.columns = given.columns.filter((column) => isObject(column) && isFieldType(column.type) && !LINKED_TYPES.has(column.type))
  if (given.kind === 'schedule-event' && typeof given.durationMinutes !== 'number') given.durationMinutes = HALF_HOUR
  const proposal = readProposal(given, () => makeProposalId('ws', at))
  if (!proposal) return null
  const own = { ...proposal, id: makeProposalId('ws', at) }
  if (own.kind === 'create-knowledge-entry' && own.tags) own.tags = own.tags.slice(0, TAGS)
  if (own.kind === 'schedule-event') {
    // The hour has come and gone: nobody means that.
    if (own.startMs < now) return null
    own.durationMinutes = Math.min(LONGEST_EVENT, own.durationMinutes)
  }
  return own
}

export async function suggestWorkspaceActions(
  question: string,
  answer: string,
  context: readonly { title: string; docType: string }[],
  now = Date.now(),
): Promise<{ ok: true; proposals: ChatProposal[] } | Refused> {
  if (!isReady()) return withoutKey()
  if (!answer.trim()) return { ok: true, proposals: [] }
  const known = context.slice(0, LISTED).map(({ docType, title }) => `- ${docType}: ${asOneLine(title)}`)
  const reply = await askModel({
    purpose: 'chat',
    maxTokens: 1024,
    isExtra: true,
    system: system(now),
    content: [
      `Question: ${question}`,
      `Your answer:\n${cutText(answer, ANSWER)}`,
      `Already in the workspace (do not duplicate these):\n${known.join('\n') || '(nothing relevant)'}`,
      'Return the JSON now.',
    ].join('\n\n'),
    sentences: { declined: 'Claude declined this request.' },
  })
  if (!reply.ok) return reply
  const value = parseLoosely(extractJson(reply.text) ?? '')
  const actions = isObject(value) && Array.isArray(value.actions) ? value.actions : []
  return { ok: true, proposals: actions.flatMap((action, at) => readAction(action, at, now) ?? []).slice(0, MOST) }
}
