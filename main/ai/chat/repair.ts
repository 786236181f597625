// Asks once more for the actions of an answer that only described them.
import type { ChatSuccess } from '../../../shared/assistant/types.ts'
import { type RoutedAiClient, replyText } from '../runtime/index.ts'
import { chatBody, messageOf } from './modelCall.ts'
import type { PreparedChatCall } from './prepare.ts'
import { buildChatResponse, type ChatGateContext } from './replyChecks.ts'

const REQUEST = `Your reply described work as done, but its "actions" array was empty, so nothing was created. Send the same JSON envelope again, with EVERY action needed to produce what you described in "actions": the table with its columns, each row with its values, the widgets, the pages. Use exactly the action shapes defined above. Keep "reply" to one short sentence. If it cannot be built with the available actions, return an empty "actions" array and say plainly in "reply" what cannot be done. Do not describe anything as done again.`

/** null: the first answer stands, with its correction. */
export async function repairMissingActions(
  client: RoutedAiClient,
  prepared: PreparedChatCall,
  priorText: string,
  gate: ChatGateContext,
  stopped?: AbortSignal,
): Promise<ChatSuccess | null> {
  try {
    const body = chatBody(prepared)
    const message = await client.messages.create(
      { ...body, messages: [...body.messages, { role: 'assistant', content: priorText }, { role: 'user', content: REQUEST }] },
      { signal: stopped },
    )
    const repaired = buildChatResponse(replyText(message, '\n').trim(), prepared.sources, prepared.mentions, gate)
    if (repaired?.proposals?.length) {
      console.info(`[chat] action repair recovered ${repaired.proposals.length} proposal(s)`)
      return repaired
    }
    console.info('[chat] action repair produced no proposals — keeping the correction notice')
  } catch (fault) {
    console.warn('[chat] action repair failed:', messageOf(fault))
  }
  return null
}
