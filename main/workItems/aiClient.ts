// What the readings of this folder need of an AI model. They work without one; the service that has it hands it over.
export interface ModelQuestion {
  purpose: 'intent_classify' | 'capture_cleanup'
  system: string
  text: string
  maxTokens: number
}
/** Gives the text of the answer. Choosing the model, counting what it used and the user's consent are its own affair. */
export type AskModel = (question: ModelQuestion) => Promise<string>

let ask: AskModel | null = null

/** null takes it away again. */
export function setWorkItemModel(next: AskModel | null): void {
  ask = next
}
export const hasWorkItemModel = (): boolean => ask !== null

/** The object in the model's answer; null without a model, after a failure and when there is none in it. */
export async function askForJson(question: ModelQuestion): Promise<Record<string, unknown> | null> {
  if (!ask) return null
  try {
    return readObject(await ask(question))
  } catch {
    return null
  }
}

/** Models wrap their JSON in a fence or a sentence. */
function readObject(answer: string): Record<string, unknown> | null {
  const from = answer.indexOf('{')
  const to = answer.lastIndexOf('}')
  if (from < 0 || to < from) return null
  const value: unknown = JSON.parse(answer.slice(from, to + 1))
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null
}
