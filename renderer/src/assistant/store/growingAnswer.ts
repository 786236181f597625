// An answer on its way is on the disk as far as it has come, since the program may end before the rest is there.
import type { ChatMessageDraft } from '../../../../shared/assistant/types.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { forgetStored, readStored, writeStored } from '../../lib/storeKit/stored.ts'

const EVERY_MS = 1000
const keyOf = (conversationId: string) => `zv.assistant.answer.${conversationId}`

/** `soFar` is null until there are words. */
export function growAnswer(conversationId: string, soFar: () => ChatMessageDraft | null) {
  let writtenAt = 0
  const write = () => {
    const message = soFar()
    if (!message) return
    writtenAt = Date.now()
    writeStored(keyOf(conversationId), message)
  }
  const endFlush = onFlush(write)
  return {
    grown: () => void (Date.now() - writtenAt >= EVERY_MS && write()),
    /** The whole is kept from here on. */
    end() {
      endFlush()
      forgetCutOffAnswer(conversationId)
    },
  }
}

export const forgetCutOffAnswer = (conversationId: string) => forgetStored(keyOf(conversationId))

/** Puts what a forced end has left of an answer into its conversation. */
export async function takeCutOffAnswer(conversationId: string): Promise<void> {
  const left = readStored(keyOf(conversationId))
  if (!isObject(left)) return
  // First, so that whoever asks at the same moment does not add it again.
  forgetCutOffAnswer(conversationId)
  try {
    await api.aiChat.appendMessage(conversationId, left as unknown as ChatMessageDraft)
  } catch (error) {
    console.error('[assistant] what had come of an answer could not be kept', error)
    writeStored(keyOf(conversationId), left)
  }
}
