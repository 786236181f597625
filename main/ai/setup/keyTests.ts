// "Test" beside a saved key: one small question to its provider, allowed even while AI runs on this device only.
import { openAIAddress } from '../../../shared/ai/addresses.ts'
import { MODEL_HAIKU } from '../../../shared/ai/models.ts'
import { isObject, type Result } from '../../../shared/records/common.ts'
import { resolveAnthropicKey, resolveOpenAIKey } from '../../db/settings.ts'
import { failureSentence } from '../chat/failures.ts'
import { getModelClient } from '../runtime/anthropic.ts'
import { withCloudGrant } from '../runtime/grants.ts'
import { failure } from '../runtime/openai.ts'

const cut = (text: string) => (text.length > 240 ? `${text.slice(0, 240)}…` : text)
const fail = (error: string): { ok: false; error: string } => ({ ok: false, error: cut(error) })

export async function testAnthropicKey(): Promise<Result<{ model: string }>> {
  const key = await resolveAnthropicKey()
  if (!key) return fail('No key set.')
  const question = { model: MODEL_HAIKU, max_tokens: 1, messages: [{ role: 'user' as const, content: 'hi' }] }
  try {
    const { model, stop_reason } = await withCloudGrant({ reason: 'key-test' }, () => getModelClient(key).messages.create(question))
    if (stop_reason === 'refusal') return fail('The key works, but the model refused to answer the test.')
    if (stop_reason === 'model_context_window_exceeded') return fail('The key works, but the model had no room to answer the test.')
    return { ok: true, model }
  } catch (error) {
    return fail(failureSentence(error, 'anthropic'))
  }
}

const askModels = (key: string) =>
  withCloudGrant({ reason: 'key-test' }, () =>
    fetch(`${openAIAddress(process.env)}/models`, { headers: { authorization: `Bearer ${key}` } }),
  )

async function modelIds(response: Response): Promise<string[]> {
  const json: unknown = await response.json()
  const list = isObject(json) && Array.isArray(json.data) ? json.data : []
  return list.flatMap((entry) => (isObject(entry) && typeof entry.id === 'string' ? [entry.id] : []))
}

export async function testOpenAIKey(): Promise<Result<{ model: string }>> {
  const key = await resolveOpenAIKey()
  if (!key) return fail('No key set.')
  try {
    const response = await askModels(key)
    if (!response.ok) throw await failure(response, key)
    const whisper = (await modelIds(response)).some((id) => id.startsWith('whisper'))
    return { ok: true, model: whisper ? 'whisper available' : 'no whisper model in account' }
  } catch (error) {
    return fail(failureSentence(error, 'openai'))
  }
}

/** The models of the account that answer in text. */
export async function listOpenAIModels(): Promise<{ ok: boolean; error?: string; models: string[] }> {
  const key = await resolveOpenAIKey()
  if (!key) return { ok: false, error: 'No OpenAI key saved.', models: [] }
  try {
    const response = await askModels(key)
    if (!response.ok) return { ok: false, error: `OpenAI answered ${response.status}.`, models: [] }
    const other = /audio|realtime|transcribe|tts|image|search|embedding/
    return { ok: true, models: (await modelIds(response)).filter((id) => /^(?:gpt-|o\d|chatgpt-)/.test(id) && !other.test(id)).sort() }
  } catch (error) {
    return { ok: false, error: (error as Error).message.slice(0, 200), models: [] }
  }
}
