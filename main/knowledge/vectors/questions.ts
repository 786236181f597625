// How near a question is to the things whose meaning is known.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { EMBED_BATCH, embedAs, gatedActiveEmbedModel } from '../../ai/embedding/index.ts'
import type { MeaningType } from './index.ts'
import { cosineOfUnits, keptVectors, type Tagged, unitVector } from './kept.ts'

/** The newest last. */
class Latest<Value> {
  readonly #most: number
  readonly #values = new Map<string, Value>()
  constructor(most: number) {
    this.#most = most
  }
  get(key: string): Value | undefined {
    return this.#values.get(key)
  }
  set(key: string, value: Value): void {
    this.#values.delete(key)
    this.#values.set(key, value)
    const [oldest] = this.#values.keys()
    if (this.#values.size > this.#most && oldest !== undefined) this.#values.delete(oldest)
  }
  delete = (key: string): boolean => this.#values.delete(key)
}

// One question is asked of several kinds of things at the same moment, and read once.
const questions = new Latest<Promise<Float32Array | null>>(20)

/** null when nothing reads meanings now. */
export async function readQuestion(text: string): Promise<Tagged | null> {
  const model = text.trim() ? await gatedActiveEmbedModel() : null
  if (!model) return null
  const key = `${model}\n${text}`
  const reading =
    questions.get(key) ??
    embedAs(model, [text], 'query').then((result) => (result.ok && result.vectors[0] ? unitVector(result.vectors[0]) : null))
  questions.set(key, reading)
  const vector = await reading
  if (!vector) questions.delete(key)
  return vector && { model, vector }
}

/** Compared in one go: some milliseconds of work. */
const SLICE = 4000

export async function nearness(question: string, type: MeaningType): Promise<ReadonlyMap<string, number> | null> {
  const asked = await readQuestion(question)
  if (!asked) return null
  const near = new Map<string, number>()
  let count = 0
  for (const [id, { model, vector }] of await keptVectors(type)) {
    if (model === asked.model && vector.length === asked.vector.length) near.set(id, cosineOfUnits(asked.vector, vector))
    if (++count % SLICE === 0) await nextTurn()
  }
  return near
}

// A second question about the same long document begins at once.
const passages = new Latest<Float32Array>(600)

export async function nearnessOfTexts(question: string, texts: readonly string[]): Promise<readonly (number | null)[] | null> {
  const asked = await readQuestion(question)
  if (!asked) return null
  const { model, vector } = asked
  const keyOf = (text: string) => `${model}\n${text}`
  const vectors = new Map(texts.map((text) => [text, passages.get(keyOf(text))]))
  const unread = [...vectors].flatMap(([text, known]) => (known || !text.trim() ? [] : [text]))
  for (let at = 0; at < unread.length; at += EMBED_BATCH) {
    const batch = unread.slice(at, at + EMBED_BATCH)
    const result = await embedAs(model, batch, 'document')
    if (!result.ok) break
    for (const [index, text] of batch.entries()) {
      const own = unitVector(result.vectors[index] ?? [])
      vectors.set(text, own)
      passages.set(keyOf(text), own)
    }
  }
  return texts.map((text) => {
    const own = vectors.get(text)
    return own && own.length === vector.length ? cosineOfUnits(vector, own) : null
  })
}
