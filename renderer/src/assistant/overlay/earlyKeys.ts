// Whoever asks for the assistant begins to write at once. Until its field has come, the letters are kept for it and reach nobody else.
import { useChatStore } from '../store/chatStore.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'

const PATIENCE_MS = 6000
const FIELD = '[data-assistant-field] [contenteditable="true"]'

let stop: (() => void) | undefined

function catchKeys() {
  stop?.()
  if (document.querySelector(FIELD)) return
  let text = ''
  const onKey = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.isComposing) return
    if (event.key === 'Escape') return stop?.()
    const isLetter = event.key.length === 1
    if (!isLetter && event.key !== 'Backspace') return
    if (event.target instanceof Element && event.target.closest(FIELD)) return stop?.()
    event.preventDefault()
    event.stopImmediatePropagation()
    text = isLetter ? text + event.key : text.slice(0, -1)
    const { conversationKey, setThreadDraft } = useChatStore.getState()
    setThreadDraft(conversationKey(), text ? { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] } : null)
  }
  const timer = setTimeout(() => stop?.(), PATIENCE_MS)
  addEventListener('keydown', onKey, true)
  stop = () => {
    stop = undefined
    clearTimeout(timer)
    removeEventListener('keydown', onKey, true)
  }
}

/** The field is there and has the focus. */
export const endEarlyKeys = () => stop?.()

export const keepEarlyKeys = () =>
  useAssistantPanelStore.subscribe((state, before) => {
    if (state.focusToken !== before.focusToken) catchKeys()
  })
