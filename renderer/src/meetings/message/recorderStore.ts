// A short message by voice or picture to one teammate: whom it is for, and how far it is.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export interface Teammate {
  accountId: string
  handle: string
  name: string
}
interface MessageRecorderState {
  /** `kept`: it could not be sent, and waits for another try. */
  status: 'idle' | 'choosing' | 'recording' | 'sending' | 'kept'
  teammate: Teammate | null
  /** Of what is recorded: without a camera it becomes a voice message. */
  kind: 'voice' | 'video'
  startedAt: number
  preview: MediaStream | null
  error: string | null
}
export const NO_MESSAGE: MessageRecorderState = {
  status: 'idle',
  teammate: null,
  kind: 'voice',
  startedAt: 0,
  preview: null,
  error: null,
}
export const useMessageRecorder = createWindowStore<MessageRecorderState>(() => NO_MESSAGE)
export const openMessageRecorder = () => {
  if (useMessageRecorder.getState().status === 'idle') useMessageRecorder.setState({ status: 'choosing' })
}
