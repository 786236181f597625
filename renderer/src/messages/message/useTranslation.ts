// The words of one message in the reader's language, as long as it is on the screen.
import { useState } from 'react'
import type { TeamMessage } from '../../../../shared/service/messages.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'

export function useTranslation({ id, conversationId }: TeamMessage, language: string) {
  const [found, setFound] = useState<string | null>(null)
  const [isOriginal, setOriginal] = useState(false)
  const [busy, setBusy] = useState(false)
  async function toggle(): Promise<void> {
    const { token } = useMessagingStore.getState()
    if (!token || busy) return
    if (found !== null) return setOriginal(!isOriginal)
    setBusy(true)
    const said = await chatResult(token, 'translateMessage', { conversationId, messageId: id, language })
    setBusy(false)
    if (said?.text) setFound(said.text)
  }
  const words = found === null ? `Translate to ${language}` : isOriginal ? `Show ${language}` : 'Show original'
  return { text: isOriginal ? null : found, busy, label: busy ? 'Translating…' : words, toggle }
}
