import type { glimpses } from '../../bridge/families/glimpses.ts'
import { isObject } from '../../shared/records/common.ts'
import { type GlimpseQuestion, LONGEST_GLIMPSED_CONTENT, MOST_GLIMPSES_AT_ONCE } from '../../shared/records/glimpse.ts'
import { readGlimpse } from '../knowledge/content/glimpses.ts'
import type { Handlers } from './handlers.ts'

function readQuestion(given: unknown): GlimpseQuestion | null {
  if (!isObject(given)) return null
  const { id, taskId, kind, content } = given
  const isWhole = typeof id === 'string' && typeof taskId === 'string' && typeof kind === 'string' && typeof content === 'string'
  return isWhole && content.length <= LONGEST_GLIMPSED_CONTENT ? { id, taskId, kind, content } : null
}

export const handlers: Handlers<typeof glimpses> = {
  read(questions) {
    const given: unknown = questions
    return (Array.isArray(given) ? given.slice(0, MOST_GLIMPSES_AT_ONCE) : []).map((one) => {
      const question = readQuestion(one)
      return question && readGlimpse(question)
    })
  },
}
