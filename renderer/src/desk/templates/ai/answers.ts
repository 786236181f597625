// Reads what the core answers to a request for proposals: foreign words until they have been looked at.
import { isObject } from '../../../../../shared/records/common.ts'

export interface Refusal {
  ok: false
  error: string
  needsKey: boolean
}

export const refusalOf = (answer: unknown, fallback: string): Refusal => {
  const { error, needsApiKey } = isObject(answer) ? answer : {}
  return { ok: false, error: typeof error === 'string' && error ? error : fallback, needsKey: needsApiKey === true }
}

/** A call that fails is a refusal as well. */
export async function askQuietly(ask: () => Promise<unknown>): Promise<unknown> {
  try {
    return await ask()
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
