// A model server that the user runs on this computer. It is found by itself; whatever fails there gives nothing.
import { isObject } from '../../../shared/records/common.ts'

export interface ServerModel {
  name: string
  capabilities: readonly unknown[]
}

const CACHE_MS = 30_000
const LIST_MS = 3000
const EMBED_MS = 60_000
const EMBED_HINT = /embed|nomic|bge|minilm|gte|mxbai|e5\b/i
const CHAT_HINT = /qwen|llama|mistral|mixtral|phi|gemma|sparky|deepseek|command/i

export const serverAddress = (): string => (process.env.ZV_OLLAMA_URL || 'http://127.0.0.1:11434').replace(/\/$/, '')

async function ask(path: string, timeoutMs: number, body?: object): Promise<Record<string, unknown>> {
  try {
    const post = body && { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) }
    const response = await fetch(`${serverAddress()}${path}`, { ...post, signal: AbortSignal.timeout(timeoutMs) })
    const answer: unknown = response.ok ? await response.json() : null
    return isObject(answer) ? answer : {}
  } catch {
    return {}
  }
}

let listed: { address: string; at: number; models: readonly ServerModel[] } | null = null

/** A server that isn't there is asked again only after a while, too. */
export async function listModels(): Promise<readonly ServerModel[]> {
  const [address, at] = [serverAddress(), Date.now()]
  if (listed?.address === address && at - listed.at < CACHE_MS) return listed.models
  const { models } = await ask('/api/tags', LIST_MS)
  const found = (Array.isArray(models) ? models : []).flatMap((entry): ServerModel[] => {
    const name = isObject(entry) ? entry.name || entry.model : null
    return typeof name === 'string' ? [{ name, capabilities: Array.isArray(entry.capabilities) ? entry.capabilities : [] }] : []
  })
  listed = { address, at, models: found }
  return found
}
/** For tests. */
export function forgetModelServer(): void {
  listed = null
}

const readsMeanings = ({ name, capabilities }: ServerModel) => capabilities.includes('embedding') || EMBED_HINT.test(name)

export function pickChatModel(models: readonly ServerModel[]): string | null {
  const talking = models.filter((model) => !readsMeanings(model))
  return process.env.ZV_OLLAMA_CHAT_MODEL || (talking.find(({ name }) => CHAT_HINT.test(name)) ?? talking[0])?.name || null
}
export const pickEmbedModel = (models: readonly ServerModel[]): string | null =>
  process.env.ZV_OLLAMA_EMBED_MODEL || models.find(readsMeanings)?.name || null

export interface ChatQuestion {
  system?: string
  prompt: string
  json?: boolean
  timeoutMs?: number
}
export async function chatWithServer({ system, prompt, json, timeoutMs = 180_000 }: ChatQuestion): Promise<string | null> {
  const model = pickChatModel(await listModels())
  if (!model) return null
  const messages = [...(system ? [{ role: 'system', content: system }] : []), { role: 'user', content: prompt }]
  const body = { model, messages, stream: false, ...(json && { format: 'json' }), options: { temperature: 0.1 } }
  const { message } = await ask('/api/chat', timeoutMs, body)
  const text = isObject(message) ? message.content : null
  return typeof text === 'string' && text.trim() ? text : null
}

export async function embedWithServer(texts: readonly string[]): Promise<{ model: string; vectors: unknown } | null> {
  const model = pickEmbedModel(await listModels())
  return model ? { model, vectors: (await ask('/api/embed', EMBED_MS, { model, input: texts })).embeddings } : null
}
