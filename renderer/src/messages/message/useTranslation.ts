// The words of one message in the reader's language, as long as it is on the screen.
import { useState } from 'react'
import type { TeamMessage } from '../../../../shared/service/messages.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'

export function useTranslation({ id, conversationId }: TeamMessage, language: string) {
  const [translated, setTranslated] = useState<{ text: string; language: string } | null>(null)
  const [isOriginal, setOriginal] = useState(false)
  const [busy, setBusy] = useState(false)
  const found = translated?.language === language ? translated.text : null
  async function translate(into: string): Promise<void> {
    const { token } = useMessagingStore.getState()
    if (!token || busy) return
    setBusy(true)
    const said = await chatResult(token, 'translateMessage', { conversationId, messageId: id, language: into })
    setBusy(false)
    if (!said?.text) return showNotice({ text: `This message could not be translated into ${into}.`, icon: 'translate' }, 8000)
    setTranslated({ text: said.text, language: into })
    setOriginal(false)
  }
  const toggle = () => (found === null ? translate(language) : setOriginal(!isOriginal))
  const words = found === null ? `Translate to ${language}` : isOriginal ? `Show ${language}` : 'Show original'
  return { text: isOriginal ? null : found, busy, label: busy ? 'Translating…' : words, toggle, translate }
}
