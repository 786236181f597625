// Access to the microphone.
import { call, type Page } from '../family.ts'

export const media = {
  micStatus: call<() => 'granted' | 'denied' | 'unknown'>(null),
  askMicrophone: call<() => boolean>(null, { channel: 'media:askMic' }),
}

declare module '../api.ts' {
  interface Api {
    readonly media: Page<typeof media>
  }
}
