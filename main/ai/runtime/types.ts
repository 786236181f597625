// What every AI feature holds: one client, whoever answers behind it.
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'

export interface AiStream {
  /** Each piece of text as it comes. The stream itself comes back, so that calls chain. */
  on(event: 'text', listener: (piece: string) => void): AiStream
  abort(): void
  /** The whole answer; rejects when it broke off. */
  finalMessage(): Promise<AiMessage>
}
export interface AiClient {
  readonly baseURL: string | null
  readonly messages: {
    create(body: AiRequest, options?: Omit<CallOptions, 'onText'>): Promise<AiMessage>
    stream(body: AiRequest): AiStream
  }
}
/** Reads in the model's name where a request runs. */
export type RoutedAiClient = AiClient

export interface CallOptions {
  signal?: AbortSignal
  onText?: (piece: string) => void
  /** Nobody has asked for it: where this device gives no answer, the user is not asked for the cloud either. */
  isExtra?: boolean
}
