// Turns texts into vectors of their meaning: on this computer where something here can, else with the user's OpenAI key.
// Vectors are compared only with others of the same model, so each comes with the label of its own.
import { openAIAddress } from '../../../shared/ai/addresses.ts'
import { isObject } from '../../../shared/records/common.ts'
import { resolveOpenAIKey } from '../../db/settings.ts'
import { backgroundAiEnabled } from '../../upkeep/privacy.ts'
import { localOnlyActive } from '../runtime/index.ts'
import { embedWithServer, listModels, pickEmbedModel } from './modelServer.ts'

export type EmbedKind = 'document' | 'query'
export type EmbedResult =
  | { ok: true; vectors: number[][]; model: string }
  | { ok: false; reason: 'no_key' | 'background_ai_off' | 'other_model'; error?: undefined }
  | { ok: false; reason: 'api' | 'network'; error: string }

/** The model for meanings that came with the application. */
export interface LocalEmbedder {
  installed(): boolean
  label(): string
  embed(texts: readonly string[], kind: EmbedKind): Promise<number[][]>
}

export const EMBED_MODEL = 'text-embedding-3-small'
/** So many texts go into one call at most; callers see to it. */
export const EMBED_BATCH = 16

let bundled: LocalEmbedder | null = null
export function setBundledEmbedder(embedder: LocalEmbedder | null): void {
  bundled = embedder
}
let staysLocal = () => false
/** Whether AI runs on this device. */
export function setLocalRouting(predicate: () => boolean): void {
  staysLocal = predicate
}

// Made here only: one letter's difference between two labels would read everything anew.
const bundledLabel = (): string | null => (bundled?.installed() ? `local:${bundled.label()}` : null)
const serverLabel = (model: string): string => `ollama:${model}`

const areVectors = (value: unknown, count: number): value is number[][] =>
  Array.isArray(value) &&
  value.length === count &&
  value.every((vector) => Array.isArray(vector) && vector.length > 0 && vector.every(Number.isFinite))

/** null: nothing on this computer reads meanings. */
export async function localEmbed(texts: readonly string[], kind: EmbedKind = 'document') {
  if (!texts.length) return { model: '', vectors: [] as number[][] }
  const label = bundledLabel()
  if (bundled && label) {
    const vectors = await bundled.embed(texts, kind).catch(() => null)
    if (areVectors(vectors, texts.length)) return { model: label, vectors }
  }
  const answer = await embedWithServer(texts)
  return answer && areVectors(answer.vectors, texts.length) ? { model: serverLabel(answer.model), vectors: answer.vectors } : null
}

async function embedWithKey(texts: readonly string[]): Promise<EmbedResult> {
  const key = localOnlyActive() ? null : await resolveOpenAIKey()
  if (!key) return { ok: false, reason: 'no_key' }
  try {
    const response = await fetch(`${openAIAddress(process.env)}/embeddings`, {
      method: 'POST',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      body: JSON.stringify({ model: EMBED_MODEL, input: texts }),
    })
    if (!response.ok) return { ok: false, reason: 'api', error: `HTTP ${response.status}` }
    const answer: unknown = await response.json()
    const entries = isObject(answer) && Array.isArray(answer.data) ? answer.data.filter(isObject) : []
    const vectors = entries.sort((a, b) => Number(a.index) - Number(b.index)).map(({ embedding }) => embedding)
    if (!areVectors(vectors, texts.length)) return { ok: false, reason: 'api', error: 'The answer did not hold a vector for every text.' }
    return { ok: true, vectors, model: EMBED_MODEL }
  } catch (error) {
    return { ok: false, reason: 'network', error: error instanceof Error ? error.message : String(error) }
  }
}

export async function embedTexts(texts: readonly string[], kind: EmbedKind = 'document'): Promise<EmbedResult> {
  if (!texts.length) return { ok: true, vectors: [], model: EMBED_MODEL }
  const here = await localEmbed(texts, kind)
  return here ? { ok: true, ...here } : embedWithKey(texts)
}

export async function embedLocally(texts: readonly string[], kind: EmbedKind = 'document'): Promise<EmbedResult> {
  const here = await localEmbed(texts, kind)
  return here ? { ok: true, ...here } : { ok: false, reason: 'background_ai_off' }
}

/** Whether work that nobody asked for may send texts to the service of the user's key. */
export const backgroundModelAllowed = (): boolean => backgroundAiEnabled() || staysLocal()

/** For everything that runs by itself: without the user's leave no text leaves this computer. */
export const gatedEmbedTexts = (texts: readonly string[], kind: EmbedKind = 'document'): Promise<EmbedResult> =>
  !texts.length || backgroundModelAllowed() ? embedTexts(texts, kind) : embedLocally(texts, kind)

/** By this model or not at all: another one's vectors could not be compared with those that are kept, and may cost money. */
export async function embedAs(label: string, texts: readonly string[], kind: EmbedKind): Promise<EmbedResult> {
  if (label === EMBED_MODEL) return backgroundModelAllowed() ? embedWithKey(texts) : { ok: false, reason: 'background_ai_off' }
  const result = await embedLocally(texts, kind)
  return result.ok && result.model !== label ? { ok: false, reason: 'other_model' } : result
}

export async function gatedEmbedQueryTagged(text: string): Promise<{ vector: number[]; model: string } | null> {
  const result = await gatedEmbedTexts([text], 'query')
  const vector = result.ok ? result.vectors[0] : undefined
  return result.ok && vector ? { vector, model: result.model } : null
}

export async function localEmbedLabel(): Promise<string | null> {
  const label = bundledLabel()
  if (label) return label
  const model = pickEmbedModel(await listModels())
  return model && serverLabel(model)
}

/** The label that a vector made now would get. */
export async function activeEmbedModel(): Promise<string | null> {
  return (await localEmbedLabel()) ?? (!localOnlyActive() && (await resolveOpenAIKey()) ? EMBED_MODEL : null)
}
export const gatedActiveEmbedModel = (): Promise<string | null> => (backgroundModelAllowed() ? activeEmbedModel() : localEmbedLabel())

export const embeddingConfigured = async (): Promise<boolean> => (await activeEmbedModel()) !== null
