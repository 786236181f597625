// The assistant's panel: at the side, floating, or over the whole work area.
import { type KeyboardEvent, lazy, type PointerEvent, type RefObject, Suspense, useEffect, useRef, useState } from 'react'
import { AttentionQueuesCard } from '../../focusLists/index.ts'
import { rememberFocus } from '../../lib/kit/focusBack.ts'
import { pageZoom } from '../../lib/kit/place.ts'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { placeCardsAnew } from '../../lib/view/floatingCards.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { loadNarrowMessages } from '../../messages/index.ts'
import { AssistantAgentTab } from '../agent/AssistantAgentTab.tsx'
import { AssistantChatPanel } from '../panel/AssistantChatPanel.tsx'
import { AssistantHeader } from '../panel/AssistantHeader.tsx'
import { type PanelTab, useAssistantPanelStore } from '../store/panelStore.ts'
import styles from './overlay.module.css'
import { useAutoMentionActiveWidget } from './useAutoMention.ts'
import { useSidebarDockWidth } from './useSidebarDockWidth.ts'

const AssistantCalendarTab = lazy(() => import('./AssistantCalendarTab.tsx'))
const NarrowMessages = lazy(loadNarrowMessages)

const TABS: readonly { value: PanelTab; label: string }[] = [
  { value: 'chat', label: 'Chat' },
  { value: 'attention', label: 'Focus' },
  { value: 'calendar', label: 'Calendar' },
  { value: 'agent', label: 'Agents' },
  { value: 'messages', label: 'Messages' },
]
const KEY_STEP = 16

function ResizeHandle() {
  const { width, setWidth, persistWidth } = useAssistantPanelStore()
  const drag = useRef<{ x: number; width: number } | null>(null)
  const onMove = ({ clientX }: PointerEvent) => {
    if (drag.current) setWidth(drag.current.width + (drag.current.x - clientX) / pageZoom())
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const by = { ArrowLeft: KEY_STEP, ArrowRight: -KEY_STEP }[event.key]
    if (!by) return
    event.preventDefault()
    setWidth(width + by)
    persistWidth()
  }
  const end = () => {
    if (drag.current) persistWidth()
    drag.current = null
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be dragged
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label="Resize Ombrix"
      aria-valuenow={width}
      data-tip="Drag to resize Ombrix"
      tabIndex={0}
      className={styles.handle}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        drag.current = { x: event.clientX, width }
      }}
      onPointerMove={onMove}
      onPointerUp={end}
      onPointerCancel={end}
      onKeyDown={onKeyDown}
    />
  )
}

const WHOLE_VIEWS: ReadonlySet<string> = new Set(['office', 'ombridesk', 'ombripeople', 'zuderuvoze'])

/** Closed by keyboard, the panel leaves the focus where it was opened from, or on the button that opens it again. */
function useFocusBack(panel: RefObject<HTMLElement | null>) {
  const [giveBack] = useState(rememberFocus)
  useEffect(() => {
    const own = panel.current
    let isByKey = false
    const note = ({ type }: Event) => {
      isByKey = type === 'keydown'
    }
    own?.addEventListener('keydown', note, true)
    own?.addEventListener('pointerdown', note, true)
    return () => {
      giveBack(own)
      if (!isByKey) return
      requestAnimationFrame(() => {
        if (document.activeElement === document.body) document.querySelector<HTMLElement>('[data-testid="assistant-launcher"]')?.focus()
      })
    }
  }, [panel, giveBack])
}

export default function AssistantOverlay() {
  const { mode, activeTab, setTab } = useAssistantPanelStore()
  const kind = useViewStore((state) => state.view.kind)
  const dock = useSidebarDockWidth(mode === 'fullscreen' && !WHOLE_VIEWS.has(kind))
  useAutoMentionActiveWidget()
  const panel = useRef<HTMLElement>(null)
  useFocusBack(panel)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them moves the panel
  useEffect(() => {
    placeCardsAnew()
    return placeCardsAnew
  }, [mode, dock])
  const tab = TABS.some(({ value }) => value === activeTab) ? activeTab : 'chat'
  return (
    <aside
      ref={panel}
      className={styles.panel}
      data-mode={mode}
      data-card-obstacle
      data-testid="assistant-overlay"
      aria-label="Ombrix"
      style={mode === 'fullscreen' ? { left: dock } : undefined}
    >
      {mode === 'sidebar' && <ResizeHandle />}
      <AssistantHeader chrome />
      <Tabs className={styles.tabs} label="Ombrix sections" value={tab} options={TABS} onChange={setTab} />
      {/* A running answer, what is being typed and the place in the conversation outlive a look at another tab. */}
      <div className={styles.body} hidden={tab !== 'chat'}>
        <AssistantChatPanel isShown={tab === 'chat'} rail={mode === 'fullscreen'} />
      </div>
      {tab === 'attention' && (
        <div className={styles.scroll}>
          <AttentionQueuesCard bare size="lg" limit={50} storageKey="zv.assistant.focus" />
        </div>
      )}
      {tab === 'calendar' && (
        <Suspense>
          <AssistantCalendarTab />
        </Suspense>
      )}
      {tab === 'agent' && (
        <div className={styles.scroll}>
          <AssistantAgentTab />
        </div>
      )}
      {tab === 'messages' && (
        <div className={styles.body}>
          <Suspense>
            <NarrowMessages />
          </Suspense>
        </div>
      )}
    </aside>
  )
}
