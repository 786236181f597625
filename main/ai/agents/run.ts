// One run of a desk agent: what it reads goes to the model once, or in a few rounds while it works in a browser.
import type { AiTurn, RequestBlock } from '../../../shared/ai/messages.ts'
import { parseChatJson } from '../../../shared/assistant/parseReply.ts'
import { linksForPictures } from '../../../shared/assistant/pictures.ts'
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { failureSentence } from '../chat/failures.ts'
import { actionOutcomeNotice } from '../chat/replyChecks.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from '../features/askModel.ts'
import { getClient, replyText, resolveModel } from '../runtime/index.ts'
import { BROWSER_TOOLS, BrowserRun } from './browserTools.ts'
import type { AgentWidgetDescription } from './describe.ts'
import { type AgentOutputTarget, actionContract, systemPrompt, userMessage } from './prompt.ts'

/** What the agent may act on: no other id that a model names counts. */
export interface ActionScope {
  /** As the model reads it. */
  text: string
  widgetIds: ReadonlySet<string>
  tableIds: ReadonlySet<string>
  documentIds: ReadonlySet<string>
}
export interface DeskAgentRunInput {
  instruction: string
  /** The oldest wire first. */
  inputs: readonly AgentWidgetDescription[]
  persona?: string
  outputs?: readonly AgentOutputTarget[]
  scope?: ActionScope
  /** The guest of a live browser that is wired in. */
  browser?: number
  /** A timer or a change has started it, not the user. */
  unattended?: boolean
}
export type DeskAgentResult =
  | {
      ok: true
      /** All that the user reads. */
      output: string
      /** What is written into other widgets, where notes for the user stand in the output as well. */
      text?: string
      proposals?: ChatProposal[]
    }
  | Refused

const ROUNDS = 6
const DECLINED = 'Claude declined this agent run.'
const TOO_LONG = 'The wired inputs are too large for one run.'
const NOTHING = 'The agent returned nothing.'
const CUT_OFF = 'The answer was cut off. Ask for less at once.'
const DONE = '(done)'

function isAllowed(proposal: ChatProposal, { widgetIds, tableIds, documentIds }: ActionScope): boolean {
  switch (proposal.kind) {
    case 'set-cell':
    case 'add-table-row':
      return tableIds.has(proposal.tableId)
    case 'update-widget':
      return widgetIds.has(proposal.widgetId)
    case 'edit-document':
      return documentIds.has(proposal.documentId)
    case 'generate-document':
      return !proposal.widgetId || widgetIds.has(proposal.widgetId)
    default:
      return ['create-task', 'create-knowledge-entry', 'compose-mail'].includes(proposal.kind)
  }
}

function readActing(raw: string, isCut: boolean, scope: ActionScope): DeskAgentResult {
  const parsed = parseChatJson(raw)
  // The reply becomes the user's text, so half of one is none.
  if (parsed ? parsed.replyCut : isCut) return refused(CUT_OFF)
  if (!parsed) return raw ? { ok: true, output: raw } : refused(NOTHING)
  const proposals = parsed.proposals.filter((proposal) => isAllowed(proposal, scope))
  const dropped = parsed.dropped + parsed.proposals.length - proposals.length
  const notice = actionOutcomeNotice({ applied: proposals.length, dropped, truncated: parsed.truncated })
  const text = parsed.reply.trim()
  const output = [text || (proposals.length ? DONE : ''), notice].filter(Boolean).join('\n\n') || DONE
  return { ok: true, output, ...(output !== text && { text }), proposals }
}

async function browse(input: DeskAgentRunInput, browser: number, content: string, signal?: AbortSignal): Promise<DeskAgentResult> {
  const tools = BROWSER_TOOLS.filter(({ name }) => !input.unattended || name === 'read_current_page')
  const system = systemPrompt({ persona: input.persona, browser: input.unattended ? 'read' : 'drive' })
  const messages: AiTurn[] = [{ role: 'user', content }]
  const run = new BrowserRun(browser, input.instruction)
  for (let round = 0; round < ROUNDS; round++) {
    const client = getClient()
    if (!client) return withoutKey()
    const body = { model: resolveModel('desk_agent'), max_tokens: 1500, system, messages, tools }
    const reply = await client.messages.create(body, { signal })
    if (reply.stop_reason === 'refusal') return refused(DECLINED)
    if (reply.stop_reason === 'model_context_window_exceeded') return refused(TOO_LONG)
    messages.push({ role: 'assistant', content: reply.content })
    if (reply.stop_reason !== 'tool_use') {
      const output = linksForPictures(replyText(reply).trim())
      if (!output) break
      return reply.stop_reason === 'max_tokens' ? refused(CUT_OFF) : { ok: true, output }
    }
    const results: RequestBlock[] = []
    for (const block of reply.content) {
      if (block.type !== 'tool_use') continue
      signal?.throwIfAborted()
      const isOffered = tools.some(({ name }) => name === block.name)
      const said = isOffered ? await run.use(block.name, block.input) : '(this run cannot do that)'
      results.push({ type: 'tool_result', tool_use_id: block.id, content: said })
    }
    messages.push({ role: 'user', content: results })
  }
  return refused('The agent kept browsing without producing an answer.')
}

/** Never fails: what went wrong comes back as a sentence. */
export async function runDeskAgent(input: DeskAgentRunInput, signal?: AbortSignal): Promise<DeskAgentResult> {
  const { inputs, persona, outputs = [], scope, browser } = input
  const instruction = input.instruction.trim()
  if (!isReady()) return withoutKey()
  if (!instruction) return refused('This agent has no instruction yet.')
  const content = userMessage(instruction, inputs, outputs)
  try {
    if (browser !== undefined) return await browse(input, browser, content, signal)
    const answer = await askModel({
      purpose: 'desk_agent',
      maxTokens: scope ? 4096 : 1024,
      system: systemPrompt({ persona }) + (scope ? actionContract(outputs.length > 0) : ''),
      content: scope ? `${content}\n\nACTIONABLE WIDGETS (the only ids you may act on):\n${scope.text}` : content,
      sentences: { declined: DECLINED, tooLong: TOO_LONG },
      signal,
    })
    if (!answer.ok) return answer
    if (scope) return readActing(answer.text, answer.isCut, scope)
    if (answer.isCut) return refused(CUT_OFF)
    return answer.text ? { ok: true, output: answer.text } : refused(NOTHING)
  } catch (fault) {
    return refused(failureSentence(fault))
  }
}
