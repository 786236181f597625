// Has the assistant write a widget's text anew from what lies on its desk.
import { isObject } from '../../../../../shared/records/common.ts'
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
  let answer: unknown
  try {
    answer = await api.livingPage.regenerate(widgetId)
  } catch {
    return words.failed
  }
  if (!isObject(answer)) return words.failed
  const { ok, error, skip, reason, content, generatedAt } = answer
  if (ok !== true) return (typeof error === 'string' && error) || words.failed
  if (skip) return (typeof reason === 'string' && reason) || words.skipped
  return typeof content === 'string' && typeof generatedAt === 'number' ? { content, generatedAt } : words.failed
}
