// Where the assistant's panel stands and what it shows. Light: the window's frame loads it with the first paint.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

export const PANEL_MODES = [
  { value: 'sidebar', label: 'At the side', icon: 'dock_to_left' },
  { value: 'floating', label: 'Floating', icon: 'picture_in_picture_alt' },
  { value: 'fullscreen', label: 'Full screen', icon: 'fullscreen' },
] as const
export type PanelMode = (typeof PANEL_MODES)[number]['value']
export type PanelTab = 'chat' | 'attention' | 'calendar' | 'agent' | 'messages'

const NARROWEST = 280
const WIDEST = 560
const START = 320
const WIDTH_KEY = 'zv.assistant.width'
const MODE_KEY = 'zv.assistant.mode'
const OPEN_KEY = 'zv.assistant.open'

const clampWidth = (px: number) => Math.round(Math.min(WIDEST, Math.max(NARROWEST, px)))

interface AssistantPanelState {
  open: boolean
  mode: PanelMode
  /** Pixels, at the side. */
  width: number
  activeTab: PanelTab
  /** The list of earlier conversations lies over the chat. */
  historyOpen: boolean
  /** Rises whenever the composer should take the focus. */
  focusToken: number
  openPanel(): void
  /** Wherever the conversation is shown. */
  focusComposer(): void
  close(): void
  setTab(tab: PanelTab): void
  setMode(mode: PanelMode): void
  setWidth(px: number): void
  persistWidth(): void
  setHistoryOpen(open: boolean): void
}

export const useAssistantPanelStore = createWindowStore<AssistantPanelState>((set, get) => {
  const storedWidth = readStored(WIDTH_KEY)
  const storedMode = readStored(MODE_KEY)
  return {
    open: readStored(OPEN_KEY) === true,
    mode: PANEL_MODES.find(({ value }) => value === storedMode)?.value ?? 'sidebar',
    width: typeof storedWidth === 'number' && Number.isFinite(storedWidth) ? clampWidth(storedWidth) : START,
    activeTab: 'chat',
    historyOpen: false,
    focusToken: 0,
    openPanel() {
      set({ open: true, focusToken: get().focusToken + 1 })
      writeStored(OPEN_KEY, true)
    },
    focusComposer: () => set({ focusToken: get().focusToken + 1 }),
    close() {
      set({ open: false, historyOpen: false })
      writeStored(OPEN_KEY, false)
    },
    setTab: (activeTab) => set({ activeTab }),
    setMode(mode) {
      set({ mode, historyOpen: false })
      writeStored(MODE_KEY, mode)
    },
    setWidth: (px) => set({ width: clampWidth(px) }),
    persistWidth: () => writeStored(WIDTH_KEY, get().width),
    setHistoryOpen: (historyOpen) => set({ historyOpen }),
  }
})
