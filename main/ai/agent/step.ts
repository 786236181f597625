// One round: the model sees the goal and everything that has happened, and says what to do next.
import type { AgentMessage, AgentStepInput, AgentStepResult } from '../../../shared/assistant/agent.ts'
import { isObject } from '../../../shared/records/common.ts'
import { failureSentence } from '../chat/failures.ts'
import { cachedSystem } from '../prompt/index.ts'
import { getClient, replyText, resolveModel } from '../runtime/index.ts'
import { parseAgentEnvelope } from './envelope.ts'
import { agentSystemPrompt } from './prompt.ts'
import { askForRun } from './request.ts'

const MOST_TOKENS = 4096

export function readAgentStep(value: unknown): AgentStepInput {
  const input = isObject(value) ? value : {}
  const text = (given: unknown) => (typeof given === 'string' && given ? given : null)
  const messages = (Array.isArray(input.messages) ? input.messages : []).filter(isObject).flatMap(({ role, content }): AgentMessage[] => {
    const said = text(content)
    return said && (role === 'user' || role === 'assistant') ? [{ role, content: said }] : []
  })
  const [systemPrompt, context] = [text(input.systemPrompt), text(input.context)]
  return {
    goal: text(input.goal) ?? '',
    taskId: text(input.taskId),
    messages,
    priorFailedCount: typeof input.priorFailedCount === 'number' ? input.priorFailedCount : 0,
    ...(systemPrompt && { systemPrompt }),
    ...(context && { context }),
  }
}

export async function runAgentStep(input: AgentStepInput): Promise<AgentStepResult> {
  const { goal, taskId, messages, priorFailedCount, context } = input
  let systemPrompt = input.systemPrompt ?? ''
  const fail = (error: string, blocker = error, rawAssistant = ''): AgentStepResult => {
    return { ok: false, narration: '', actions: [], status: 'blocked', blocker, rawAssistant, systemPrompt, error }
  }
  try {
    systemPrompt ||= agentSystemPrompt(taskId)
    const client = getClient()
    if (!client) {
      return { ...fail('No Anthropic API key set. Open Settings → AI → API keys.', 'No AI key configured.'), needsApiKey: true }
    }
    const first: AgentMessage = { role: 'user', content: `GOAL: ${goal}${context ? `\n\n${context}` : ''}` }
    const message = await askForRun(client, goal, {
      model: resolveModel('agent_step'),
      max_tokens: MOST_TOKENS,
      system: cachedSystem(systemPrompt),
      // The goal stands before the rounds: without it the model would know only what it has done.
      messages: [first, ...messages],
    })
    if (message.stop_reason === 'refusal') return fail('Claude declined this request.', 'The model declined this request.')
    if (message.stop_reason === 'model_context_window_exceeded') {
      return fail('The run grew past the model context window.', 'Too much context for one step — start a narrower goal.')
    }
    const raw = replyText(message, '\n').trim()
    const envelope = parseAgentEnvelope(raw, priorFailedCount)
    if (!envelope) return fail('The agent step did not return usable JSON.', 'Could not read the model output this round.', raw)
    return { ok: true, ...envelope, rawAssistant: raw, systemPrompt }
  } catch (fault) {
    return fail(failureSentence(fault))
  }
}
