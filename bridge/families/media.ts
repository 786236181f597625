// Access to the microphone.
import { call, type Page } from '../family.ts'

export const media = {
  micStatus: call(null),
  askMicrophone: call(null, { channel: 'media:askMic' }),
}

declare module '../api.ts' {
  interface Api {
    readonly media: Page<typeof media>
  }
}
