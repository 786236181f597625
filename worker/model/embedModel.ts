// The model that turns texts into vectors of their meaning.
import type { LlamaEmbeddingContext, LlamaModel } from 'node-llama-cpp'
import type { EmbedKind } from '../../shared/ai/localModel.ts'
import { release, startRuntime } from './runtime.ts'
import { TaskLine } from './taskLine.ts'

const CONTEXT_TOKENS = 2048
const MOST_TOKENS = 2000
const PREFIX: Record<EmbedKind, string> = { document: 'search_document: ', query: 'search_query: ' }

interface Loaded {
  path: string
  model: LlamaModel
  context: LlamaEmbeddingContext
}

export class EmbedModel {
  readonly #line = new TaskLine()
  #loaded: Loaded | null = null

  async #open(path: string): Promise<Loaded> {
    if (this.#loaded?.path === path) return this.#loaded
    await this.#release()
    const llama = await startRuntime('auto')
    const model = await llama.loadModel({ modelPath: path })
    try {
      const context = await model.createEmbeddingContext({ contextSize: { max: CONTEXT_TOKENS } })
      this.#loaded = { path, model, context }
      return this.#loaded
    } catch (error) {
      await release(model)
      throw error
    }
  }

  async #release(): Promise<void> {
    const loaded = this.#loaded
    this.#loaded = null
    await release(loaded?.context, loaded?.model)
  }

  unload(): Promise<void> {
    return this.#line.add(() => this.#release())
  }

  /** Each text takes a turn of its own, so that a question does not wait for a whole batch of documents. */
  async embed(path: string, texts: readonly string[], kind: EmbedKind): Promise<number[][]> {
    const vectors: number[][] = []
    for (const text of texts) {
      vectors.push(
        await this.#line.add(async () => {
          const { model, context } = await this.#open(path)
          // As tokens: turned back into text, a cut would lose what the model has no letters for.
          const tokens = model.tokenize(PREFIX[kind] + text).slice(0, MOST_TOKENS)
          return [...(await context.getEmbeddingFor(tokens)).vector]
        }, kind === 'document'),
      )
    }
    return vectors
  }
}
