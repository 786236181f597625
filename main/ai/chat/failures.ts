// Says in a sentence why no answer came. Providers' libraries report status codes and JSON.
import { isObject } from '../../../shared/records/common.ts'
import { resolveModel } from '../runtime/index.ts'
import { keyRefusalNote } from '../runtime/refusals.ts'
import { parseRoute } from '../runtime/routing.ts'
import { messageOf } from './modelCall.ts'

const BROKEN =
  /stream ended|connection|terminated|fetch failed|socket|network|ECONN|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|premature|other side closed/i
/** "Connection error." is none. */
const isSentence = (text: string) => /^[\p{Lu}"“*](?:\S*\s+){3,}.*[.!?]$/su.test(text.trim()) && !/[{}]/.test(text)

function providerMessage(fault: unknown): string | null {
  const body = isObject(fault) || fault instanceof Error ? (fault as { error?: unknown }).error : null
  const inner = isObject(body) && isObject(body.error) ? body.error : body
  return isObject(inner) && typeof inner.message === 'string' ? inner.message : null
}

export function failureSentence(fault: unknown): string {
  const message = messageOf(fault)
  if (isSentence(message)) return message
  const provider = parseRoute(resolveModel('chat'))?.provider
  const refusal = keyRefusalNote(fault, provider?.includes('openai') ? 'openai' : 'anthropic')
  if (refusal) return `${refusal}. Check it in Settings → AI · API keys, or wait a little and ask again.`
  const status = fault instanceof Error ? (fault as { status?: unknown }).status : undefined
  if (typeof status === 'number' && status >= 500) return 'The AI provider could not answer right now. Try again in a moment.'
  if (status === undefined && BROKEN.test(message)) {
    return 'The connection to the AI provider broke off before the answer was complete. Ask again, and check your internet connection if it keeps happening.'
  }
  return `The AI provider refused this request: ${(providerMessage(fault) ?? message).trim().replace(/[.!?]*$/, '.')}`
}
