// One question of a feature to the model: a text comes back, or a finished sentence for the user.
import type { AiPurpose } from '../../../shared/ai/features.ts'
import type { AiMessage, AiRequest, AiTurn } from '../../../shared/ai/messages.ts'
import { extractJson } from '../../../shared/assistant/looseJson.ts'
import { linksForPictures } from '../../../shared/assistant/pictures.ts'
import { isObject } from '../../../shared/records/common.ts'
import { dayText } from '../../../shared/workItems/localTime.ts'
import { failureSentence } from '../chat/failures.ts'
import { getClient, type RoutedAiClient, replyText, resolveModel, routeModel } from '../runtime/index.ts'

export interface Refused {
  ok: false
  error: string
  needsApiKey?: true
}
export interface Question {
  purpose: AiPurpose
  system: string
  /** The question, or a conversation that ends with it. */
  content: string | AiTurn[]
  maxTokens: number
  /** In place of the general ones. */
  sentences?: { declined?: string; tooLong?: string }
  /** For long answers, which one request may not wait for. */
  streams?: boolean
  /** Ends the question early; not for one that streams. */
  signal?: AbortSignal
  /** Beside what the user has asked for: it never holds that up with a question. */
  isExtra?: boolean
  /** In place of the one that the purpose has in the cloud. */
  cloudModel?: string
}
export interface Answered {
  ok: true
  text: string
  /** It reached its limit before it was complete. */
  isCut: boolean
}

const NO_KEY = 'No Anthropic API key set. Open Settings → AI · API keys to paste one.'
const DECLINED = 'Claude declined this request. Try rephrasing or breaking it into smaller steps.'
const TOO_LONG = 'This was more than the AI model can read at once, so nothing was generated. Try again with a smaller request.'

export const refused = (error: string): Refused => ({ ok: false, error })
export const messageOf = (fault: unknown): string => (fault instanceof Error && fault.message) || String(fault)

/** "Next Friday" and "today's date" are in many requests, and no model knows the day. */
function today(): string {
  const now = new Date()
  return `Today is ${now.toLocaleDateString('en-US', { weekday: 'long' })}, ${dayText(now)}.`
}

export async function askModel({
  purpose,
  system,
  content,
  maxTokens,
  sentences,
  streams,
  signal,
  isExtra,
  cloudModel,
}: Question): Promise<Answered | Refused> {
  const client = getClient()
  if (!client) return { ...refused(NO_KEY), needsApiKey: true }
  const model = cloudModel ? routeModel(purpose, cloudModel) : resolveModel(purpose)
  const messages = typeof content === 'string' ? [{ role: 'user' as const, content }] : content
  const body = { model, max_tokens: maxTokens, system: `${system}\n\n${today()}`, messages }
  let message: AiMessage
  try {
    message = streams ? await streamToFinalMessage(client, body) : await client.messages.create(body, { signal, isExtra })
  } catch (fault) {
    return refused(failureSentence(fault))
  }
  if (message.stop_reason === 'refusal') return refused(sentences?.declined ?? DECLINED)
  if (message.stop_reason === 'model_context_window_exceeded') return refused(sentences?.tooLong ?? TOO_LONG)
  return { ok: true, text: linksForPictures(replyText(message).trim()), isCut: message.stop_reason === 'max_tokens' }
}

/** What answers may be a server that cannot stream: it is asked once more for the whole. */
async function streamToFinalMessage(client: RoutedAiClient, body: AiRequest): Promise<AiMessage> {
  try {
    return await client.messages.stream(body).finalMessage()
  } catch (fault) {
    if (/streaming is not supported/i.test(messageOf(fault))) return client.messages.create(body)
    throw fault
  }
}

/** Models like to wrap a whole text in a fence, which would make one block of code of it. */
export function withoutFence(text: string): string {
  const [, label = '', inside = ''] = /^```(html|markdown|md)[ \t]*\r?\n([\s\S]*)```$/i.exec(text) ?? []
  // Between two samples of markup stand words.
  return inside && !(label.toLowerCase() === 'html' && /^```/m.test(inside)) ? inside.trim() : text
}

export const isReady = (): boolean => getClient() !== null
export const withoutKey = (): Refused => ({ ...refused(NO_KEY), needsApiKey: true })

/** The list under `key` of the JSON object that the model answered with. */
export function readJsonList(text: string, key: string): unknown[] | Refused {
  const json = extractJson(text)
  if (json === null) return refused('AI did not return JSON')
  let value: unknown
  try {
    value = JSON.parse(json)
  } catch (fault) {
    return refused(`AI returned invalid JSON: ${messageOf(fault)}`)
  }
  const list = isObject(value) ? value[key] : null
  return Array.isArray(list) ? list : refused(`AI response missing "${key}" array`)
}

/** A request with what the user attached to it and what the web says about it, or about a subject that tells more. */
export async function withResearch(
  request: string,
  options: unknown,
  taskId: string | null = null,
  subject: string = request,
): Promise<string> {
  const { researchAndContext } = await import('../../knowledge/research/research.ts')
  const { block } = await researchAndContext(options, subject, taskId)
  return block ? `${request}\n\n${block}` : request
}
