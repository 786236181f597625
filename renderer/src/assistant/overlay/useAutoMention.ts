// While the assistant stands beside a desk, it is told which widget the user works on.
import { useEffect } from 'react'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { useChatStore } from '../store/chatStore.ts'

/** They hold nothing that could be read. */
const SILENT: ReadonlySet<string> = new Set(['section', 'minimap', 'shape', 'portal', 'task-link', 'local-app-launcher', 'timer', 'color'])

/** The one that came by itself: the next takes its place, while what the user has named stays. */
let own: { id: string; key: string } | null = null

export function useAutoMentionActiveWidget() {
  const kind = useViewStore((state) => state.view.kind)
  const activeId = useWidgetStore((state) => (kind === 'task' ? state.activeWidgetId : null))
  const deskId = useWidgetStore((state) => state.deskId)
  const key = useChatStore((state) => state.conversationKey())

  useEffect(() => {
    const chat = useChatStore.getState()
    const widget = activeId ? widgetById(activeId) : undefined
    if (own && (own.id !== activeId || own.key !== key)) {
      if (widget || !activeId) chat.removeMentionRef(own.key, { kind: 'widget', id: own.id })
      own = null
    }
    if (!widget || SILENT.has(widget.kind)) return
    const icon = findWidgetKind(widget.kind)?.icon ?? 'widgets'
    const mention = { kind: 'widget', id: widget.id, title: widgetName(widget), taskId: widget.taskId, icon, conversationKey: key }
    if (chat.addMentionRef(mention).added) own = { id: widget.id, key }
  }, [activeId, key])

  // A widget that is gone, or that stands on another desk than the one in front, is no longer meant.
  useEffect(() => {
    const sweep = () => {
      const { layoutHydratedFor, widgets } = useWidgetStore.getState()
      if (!deskId || layoutHydratedFor !== deskId) return
      const there = new Set(widgets.map(({ id }) => id))
      const chat = useChatStore.getState()
      for (const mention of chat.mentions) {
        if (mention.conversationKey === key && mention.kind === 'widget' && !there.has(mention.id)) chat.removeMentionRef(key, mention)
      }
    }
    sweep()
    return useWidgetStore.subscribe((state, before) => state.widgets !== before.widgets && sweep())
  }, [deskId, key])
}
