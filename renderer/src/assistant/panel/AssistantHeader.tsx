// The head of the assistant's panel.
import { useRef, useState } from 'react'
import { BrandLogo } from '../../lib/brand/BrandLogo.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { MenuRow, MenuSurface } from '../../lib/kit/Menu.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { useOpenDeskId } from '../../lib/services/openDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useRelatedDesksStore } from '../../lib/stores/relatedDesks.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useChatStore } from '../store/chatStore.ts'
import { PANEL_MODES, useAssistantPanelStore } from '../store/panelStore.ts'
import { newChatKeys } from './ConversationList.tsx'
import styles from './panel.module.css'

function ModeMenu() {
  const [open, setOpen] = useState(false)
  const anchor = useRef<HTMLSpanElement>(null)
  const { mode, setMode } = useAssistantPanelStore()
  const current = PANEL_MODES.find(({ value }) => value === mode) ?? PANEL_MODES[1]
  return (
    <span ref={anchor}>
      <IconButton icon={current.icon} label={`Display mode — ${current.label}`} aria-expanded={open} onClick={() => setOpen(!open)} />
      {open && (
        <Popover anchor={anchor} align="end" label="Display mode" onClose={() => setOpen(false)}>
          <MenuSurface>
            {PANEL_MODES.map(({ value, label, icon }) => (
              <MenuRow
                key={value}
                icon={icon}
                label={label}
                checked={value === mode}
                onClick={() => {
                  setOpen(false)
                  setMode(value)
                }}
              />
            ))}
          </MenuSurface>
        </Popover>
      )}
    </span>
  )
}

/** `chrome`: it is the head of a panel, which can be closed and shown in other ways. */
export function AssistantHeader({ chrome }: { chrome: boolean }) {
  const { mode, historyOpen, activeTab, setTab, setHistoryOpen, close } = useAssistantPanelStore()
  const recapping = useChatStore((state) => state.recapping)
  const deskId = useOpenDeskId()
  return (
    <header className={styles.head}>
      <button
        type="button"
        className={styles.brand}
        aria-label="Open the Ombrix hub"
        data-tip="Open the Ombrix hub"
        onClick={() => useViewStore.getState().goOmbrix()}
      >
        <BrandLogo height={20} motion="hover" title={null} />
      </button>
      {chrome && mode !== 'fullscreen' && (
        <IconButton
          icon="forum"
          label="Your conversations"
          data-tip="Your conversations — search and reopen an earlier chat"
          on={historyOpen && activeTab === 'chat'}
          onClick={() => {
            setHistoryOpen(activeTab !== 'chat' || !historyOpen)
            setTab('chat')
          }}
        />
      )}
      <IconButton
        icon="add"
        label="New chat"
        keys={newChatKeys()}
        onClick={() => {
          useChatStore.getState().newConversation()
          setHistoryOpen(false)
          setTab('chat')
          useAssistantPanelStore.getState().focusComposer()
        }}
      />
      <IconButton
        icon={recapping ? 'hourglass_top' : 'history'}
        label="What was I doing?"
        data-tip={recapping ? 'Reading the trail…' : 'What was I doing? — replay the last 30 minutes as a narrative'}
        disabled={recapping}
        onClick={() => {
          setTab('chat')
          void useChatStore.getState().recap(useNodeStore.getState().activeTaskId)
        }}
      />
      {deskId && (
        <IconButton
          icon="hub"
          label="Related desks"
          data-tip="Related desks — what Ombrix reads beside this one"
          onClick={() => useRelatedDesksStore.getState().show(deskId)}
        />
      )}
      {chrome && <ModeMenu />}
      {chrome && <IconButton icon="remove" label="Minimize to pill" onClick={close} />}
    </header>
  )
}
