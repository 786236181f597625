// Makes the assistant available to menus, to the home screen and to whoever asks for it by an event.
import { api } from '../../lib/api/index.ts'
import { provideAssistant, type TextForAssistant } from '../../lib/services/assistant.ts'
import { widgetById } from '../../lib/stores/widgets.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { useAiAssistStore } from '../assist/assistStore.ts'
import { serializeComposer } from '../composer/serialize.ts'
import { useChatStore } from '../store/chatStore.ts'
import { followMarked } from '../store/marked.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { keepEarlyKeys } from './earlyKeys.ts'

function show() {
  const { setTab, openPanel } = useAssistantPanelStore.getState()
  setTab('chat')
  openPanel()
}

const paragraphs = (text: string) =>
  text.split('\n').map((line) => ({ type: 'paragraph', ...(line && { content: [{ type: 'text', text: line }] }) }))

/** Puts the text into the composer, behind what stands there. Asked for twice, it stands there once. */
function stage(text: string) {
  const { conversationKey, draftDocByThread, setThreadDraft } = useChatStore.getState()
  const key = conversationKey()
  const draft = draftDocByThread[key]
  const there = draft ? serializeComposer(draft).text : ''
  if (!text.trim() || there.includes(text.trim())) return
  setThreadDraft(key, { type: 'doc', content: [...(there.trim() ? (draft?.content ?? []) : []), ...paragraphs(text)] })
}

function mention({ widgetId }: Pick<TextForAssistant, 'widgetId'>) {
  const widget = widgetId ? widgetById(widgetId) : undefined
  if (!widget) return
  const { addMentionRef, conversationKey } = useChatStore.getState()
  const icon = findWidgetKind(widget.kind)?.icon ?? 'widgets'
  const { id, taskId } = widget
  addMentionRef({ kind: 'widget', id, title: widgetName(widget), taskId, icon, conversationKey: conversationKey() })
}

export function offerAssistant() {
  const store = useChatStore.getState
  // What answers may change while the window is open: a key, a model on this device.
  api.localAi.onChanged(() => void store().checkApiKey())
  void store().checkApiKey()
  keepEarlyKeys()
  followMarked()

  const onStage = (event: Event) => event instanceof CustomEvent && typeof event.detail === 'string' && stage(event.detail)
  addEventListener('zv:open-assistant', show)
  addEventListener('zv:composer-stage', onStage)
  addEventListener('keydown', (event) => {
    const isMod = api.platform === 'darwin' ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey
    if (!isMod || event.shiftKey || event.altKey || event.key.toLowerCase() !== 'o' || event.defaultPrevented) return
    event.preventDefault()
    store().newConversation()
    show()
  })

  provideAssistant({
    ask(about) {
      mention(about)
      const from = about.page ? `From “${about.page.title || about.page.address}” (${about.page.address}):\n` : ''
      if (about.text.trim()) stage(`${from}“${about.text.trim().slice(0, 2000)}”\n`)
      show()
    },
    begin(message, deskId = null) {
      if (store().hasApiKey === false) {
        void store().checkApiKey()
        return false
      }
      if (store().isSending(store().conversationKey())) return false
      store().newConversation()
      store().setPendingContext(
        deskId
          ? { kind: 'desk', label: 'this desk', icon: 'space_dashboard' }
          : { kind: 'workspace', label: 'your workspace', icon: 'auto_awesome' },
      )
      show()
      // What is half written there waits on, with what it mentions.
      void store().send(deskId, message, store().conversationKey(), { mentions: [] })
      return true
    },
    transform: (request) => useAiAssistStore.getState().start(request),
  })
}
