// Says in a sentence why no answer came. Providers' libraries report status codes and JSON.
import { isObject } from '../../../shared/records/common.ts'
import type { PreferredKey } from '../../../shared/records/settings.ts'
import { resolveModel } from '../runtime/index.ts'
import { type KeyTrouble, keyRefusalNote, keyTrouble } from '../runtime/refusals.ts'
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

/** A hotel or a train that wants a sign-in answers in place of everybody else. */
const SOMEBODY_ELSE = /without sending any chunks|Unexpected token '?<|is not valid JSON/i
const NEXT: Record<KeyTrouble, string> = {
  refused: 'Check it in Settings → AI · API keys.',
  credit: 'Add credit to your account there, then ask again.',
  busy: 'Wait a minute, then ask again.',
}

const chatProvider = (): PreferredKey => (parseRoute(resolveModel('chat'))?.provider.includes('openai') ? 'openai' : 'anthropic')

/** `provider`: whose key was asked with. */
export function failureSentence(fault: unknown, provider = chatProvider()): string {
  const message = messageOf(fault)
  const status = fault instanceof Error ? (fault as { status?: unknown }).status : undefined
  // What a provider says of itself is written for those who build with it.
  if (status === undefined && isSentence(message)) return message
  const trouble = keyTrouble(fault)
  if (trouble) return `${keyRefusalNote(fault, provider)}. ${NEXT[trouble]}`
  if (typeof status === 'number' && status >= 500) return 'The AI provider could not answer right now. Try again in a moment.'
  if (SOMEBODY_ELSE.test(message))
    return 'Something else answered in place of the AI provider. The network may want you to sign in first: open any web page, then ask again.'
  if (status === undefined && BROKEN.test(message)) {
    return 'The connection to the AI provider broke off before the answer was complete. Ask again, and check your internet connection if it keeps happening.'
  }
  const said = (providerMessage(fault) ?? message).replace(/^OpenAI \(\d+\): /, '').trim()
  const model = status === 404 && /model:? [`"]?([\w.:-]+)/i.exec(said)?.[1]
  if (model) return `The model "${model}" is not available with your key. Choose another one under the message box.`
  return `The AI provider refused this request: ${said.replace(/[.!?]*$/, '.')}`
}
