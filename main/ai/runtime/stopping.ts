// Whoever presses "Stop" in the window ends the request itself, not only the wait for its answer: nobody pays for what nobody reads.
import { stopOfCall } from '../../platform/contract.ts'
import type { RoutedAiClient } from './types.ts'

/** The client as the call that is being served may use it: until the page calls it off. */
export function endingWithCall(client: RoutedAiClient): RoutedAiClient {
  const stop = stopOfCall()
  if (!stop) return client
  const { baseURL, messages } = client
  return {
    baseURL,
    messages: {
      async create(body, { signal, ...options } = {}) {
        stop.throwIfAborted()
        return messages.create(body, { ...options, signal: signal ? AbortSignal.any([signal, stop]) : stop })
      },
      stream(body) {
        const stream = messages.stream(body)
        if (stop.aborted) stream.abort()
        else stop.addEventListener('abort', () => stream.abort(), { once: true })
        return stream
      },
    },
  }
}
