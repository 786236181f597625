// The one client that every AI feature takes at the start of a call.
import { keyAtHand } from '../../db/settings.ts'
import { getModelClient, invalidateModelClients } from './anthropic.ts'
import { dispatch, streamed } from './dispatch.ts'
import { anyLocalRouting, providerChoice, providerClient } from './routing.ts'
import { endingWithCall } from './stopping.ts'
import type { AiClient, RoutedAiClient } from './types.ts'
import { countingUse } from './usage.ts'

/** null when nothing could answer: no key, and no AI on this device. */
export function routedClient(cloud: AiClient | null): RoutedAiClient | null {
  if (!cloud && !anyLocalRouting() && !providerClient('anthropic', null) && !providerClient('openai', null)) return null
  return countingUse({
    baseURL: anyLocalRouting() || providerChoice() === 'openai' ? 'local://device' : (cloud?.baseURL ?? null),
    messages: {
      create: (body, options) => dispatch(body, cloud, options),
      stream: (body) => streamed(body, cloud),
    },
  })
}

let standIn: RoutedAiClient | null | undefined

/** The client of the user's Anthropic key, or null without one. */
export function getCloudClient(): AiClient | null {
  const key = keyAtHand('anthropic')
  return key ? getModelClient(key) : null
}

/** Take it afresh for every call: keys and settings may have changed. null: tell the user where to save a key. */
export function getClient(): RoutedAiClient | null {
  const client = standIn === undefined ? routedClient(getCloudClient()) : standIn
  return client && endingWithCall(client)
}

/** After a saved or removed key and a changed AI source. */
export const invalidateAnthropicClient = (): void => invalidateModelClients()

/** For tests: everybody gets this client until the returned function is called. */
export function replaceClient(client: RoutedAiClient | null): () => void {
  const before = standIn
  standIn = client
  return () => {
    standIn = before
  }
}
