import type { media } from '../../bridge/families/media.ts'
import { platform } from '../platform/contract.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof media> = {
  micStatus: () => platform().system.microphone(false),
  async askMicrophone() {
    return (await platform().system.microphone(true)) === 'granted'
  },
}
