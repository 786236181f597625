// One request of a run to the model. Stop ends it at once: what it would still bring costs money and must not be applied.
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'
import type { RoutedAiClient } from '../runtime/index.ts'

/** By the goal of their run. */
const underWay = new Map<string, AbortController>()

export async function askForRun(client: RoutedAiClient, goal: string, body: AiRequest): Promise<AiMessage> {
  const control = new AbortController()
  underWay.set(goal, control)
  try {
    return await client.messages.create(body, { signal: control.signal })
  } finally {
    if (underWay.get(goal) === control) underWay.delete(goal)
  }
}

export const stopAgentRun = (goal: string): void => underWay.get(goal)?.abort()
