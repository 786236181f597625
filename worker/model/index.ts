// The process of the models on this device. If one fills the memory or crashes, it ends alone.
import type { ModelReply, ModelRequest } from '../../shared/ai/localModel.ts'
import { offerToEndFirst } from '../offerToEndFirst.ts'
import { ChatModel } from './chatModel.ts'
import { EmbedModel } from './embedModel.ts'
import { endRuntimes } from './runtime.ts'

/** Pieces of text that follow each other sooner go together, and nobody sees it: a message for each would slow a fast model down. */
const GATHER_MS = 33

const chat = new ChatModel()
const embeddings = new EmbedModel()
const running = new Map<number, AbortController>()
const tell = (reply: ModelReply) => process.send?.(reply)

/** The first words go at once. */
function textSender(id: number) {
  let gathered = ''
  let lastAt = Number.NEGATIVE_INFINITY
  const flush = () => {
    if (gathered) tell({ id, type: 'text', delta: gathered })
    gathered = ''
    lastAt = performance.now()
  }
  const onText = (piece: string) => {
    gathered += piece
    if (performance.now() - lastAt >= GATHER_MS) flush()
  }
  return { onText, flush }
}

async function generate(id: number, { req, isBackground }: Extract<ModelRequest, { type: 'generate' }>) {
  const stop = new AbortController()
  // Before its turn comes, so that a request can be called off while it waits.
  running.set(id, stop)
  const { onText, flush } = textSender(id)
  try {
    return await chat.generate(req, { signal: stop.signal, onText }, isBackground)
  } finally {
    flush()
    running.delete(id)
  }
}

async function answer(id: number, request: ModelRequest): Promise<unknown> {
  switch (request.type) {
    case 'load':
      return chat.load(request)
    case 'generate':
      return generate(id, request)
    case 'abort':
      running.get(request.target)?.abort()
      return null
    case 'embed':
      return embeddings.embed(request.modelPath, request.texts, request.kind)
    case 'unload':
      await Promise.all([chat.unload(), embeddings.unload()])
      await endRuntimes()
      return null
  }
}

const known: ReadonlySet<string> = new Set<ModelRequest['type']>(['load', 'generate', 'abort', 'embed', 'unload'])

process.on('disconnect', () => process.exit(0))
process.on('message', async (request: ModelRequest & { id: number }) => {
  if (!known.has(request.type)) return
  const { id } = request
  try {
    tell({ id, type: 'done', ok: true, value: await answer(id, request) })
  } catch (error) {
    tell({ id, type: 'done', ok: false, error: error instanceof Error ? error.message : String(error) })
  }
})
offerToEndFirst()
