// Counts each answer and what it has used, once for all features. A stopped answer costs as well, one that never left does not.
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'
import { recordAiCall, recordAiUsage } from '../../upkeep/usage.ts'
import type { AiClient, AiStream } from './types.ts'

/** Roughly, where no provider has counted. */
const CHARACTERS_PER_TOKEN = 4
const tokensOf = (text: string): number => Math.ceil(text.length / CHARACTERS_PER_TOKEN)

function count<Message extends AiMessage>(message: Message): Message {
  recordAiCall()
  const { input_tokens, output_tokens, cache_read_input_tokens, cache_creation_input_tokens } = message.usage
  recordAiUsage(message.model, input_tokens, output_tokens, cache_read_input_tokens ?? 0, cache_creation_input_tokens ?? 0)
  return message
}

function countStream(stream: AiStream, { model, system, messages }: AiRequest): AiStream {
  let text = ''
  let isStopped = false
  stream.on('text', (piece) => {
    text += piece
  })
  const countStopped = () => {
    if (!text) return
    recordAiCall()
    recordAiUsage(model, tokensOf(JSON.stringify([system, messages])), tokensOf(text))
  }
  stream.finalMessage().then(
    (message) => (isStopped && !message.usage.output_tokens ? countStopped() : count(message)),
    () => isStopped && countStopped(),
  )
  const counted: AiStream = {
    on(event, listener) {
      stream.on(event, listener)
      return counted
    },
    abort() {
      isStopped = true
      stream.abort()
    },
    finalMessage: () => stream.finalMessage(),
  }
  return counted
}

export const countingUse = ({ baseURL, messages }: AiClient): AiClient => ({
  baseURL,
  messages: {
    create: async (body, options) => count(await messages.create(body, options)),
    stream: (body) => countStream(messages.stream(body), body),
  },
})
