// Has the assistant write a widget's text anew from what lies on its desk.
import { api } from '../../../lib/api/index.ts'

export interface Regenerated {
  content: string
  generatedAt: number
}
export interface RegenerateWords {
  failed: string
  /** Nothing on the desk to write from. */
  skipped: string
}

/** The new text, or one sentence for the user. */
export async function regenerate(widgetId: string, words: RegenerateWords): Promise<Regenerated | string> {
  const answer = await api.livingPage.regenerate(widgetId).catch(() => null)
  if (!answer?.ok) return answer?.error || words.failed
  return answer.skip ? answer.reason || words.skipped : answer
}
