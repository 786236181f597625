// Whether a run has reached its goal, judged by what was carried out and not by what the agent says of itself.
import type { AgentVerdict } from '../../../shared/assistant/agent.ts'
import { failureSentence } from '../chat/failures.ts'
import { cachedSystem } from '../prompt/index.ts'
import { getClient, replyText, resolveModel } from '../runtime/index.ts'
import { parseVerifyResult } from './envelope.ts'
import { askForRun } from './request.ts'

const REVIEWER = `You are a strict quality reviewer of an autonomous agent. Judge whether the GOAL is fully met, grounded ONLY in the list of what was actually applied. Assume nothing that is not on the list. Be conservative: any part of the goal that the list cannot confirm is a gap.
A line that begins with "awaiting approval" was prepared and waits for the user's click. That part of the goal counts as met.
Answer with ONLY this JSON object: {"met": boolean, "score": number between 0 and 1, "gaps": ["a short description of a part of the goal that is not met yet"]}`

const unmet = (gap: string): AgentVerdict => ({ met: false, score: 0, gaps: [gap] })

export async function verifyAgentGoal({ goal, applied }: { goal: string; applied: string }): Promise<AgentVerdict> {
  const client = getClient()
  if (!client) return unmet('No AI key available to verify the run.')
  try {
    const message = await askForRun(client, goal, {
      model: resolveModel('agent_step'),
      max_tokens: 600,
      system: cachedSystem(REVIEWER),
      messages: [
        {
          role: 'user',
          content: `GOAL:\n${goal}\n\nWHAT WAS ACTUALLY APPLIED:\n${applied || '(nothing was applied)'}\n\nReturn the JSON verdict now.`,
        },
      ],
    })
    if (message.stop_reason === 'refusal') return unmet('Verification was declined by the model.')
    return parseVerifyResult(replyText(message).trim())
  } catch (fault) {
    return unmet(`Whether it is done could not be checked. ${failureSentence(fault)}`)
  }
}
