// The browser that slides in over the right-hand side of the window.
import { findSearchEngine } from '../../../../shared/webAddress/searchEngines.ts'
import { openAddress } from '../services/openAddress.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'

interface WebPanel {
  open: boolean
  url: string | null
  /** The guest view that the browser agent drives. */
  wcId: number | null
  engine: string
  /** Covers the main area. */
  expanded: boolean
  activeRunId: string | null
  openWeb(url: string, options?: { expanded?: boolean }): void
  close(): void
  toggleExpanded(): void
  setWcId(id: number | null): void
  setEngine(id: string): void
  setActiveRun(runId: string | null): void
}

let isThere = false
/** The panel says that it is there. Until then the system's browser opens what was meant for it. */
export function provideWebPanel() {
  isThere = true
}

const engineKey = 'zv.searchEngine'

export const useWebPanel = createWindowStore<WebPanel>((set, get) => ({
  open: false,
  url: null,
  wcId: null,
  engine: findSearchEngine(String(readStored(engineKey))).id,
  expanded: false,
  activeRunId: null,
  openWeb(url, { expanded = get().open && get().expanded } = {}) {
    if (isThere) return set({ open: true, url, expanded })
    void openAddress(url)
  },
  close: () => set({ open: false, url: null, expanded: false, activeRunId: null }),
  toggleExpanded: () => set({ expanded: !get().expanded }),
  setWcId: (wcId) => set({ wcId }),
  setEngine(id) {
    const engine = findSearchEngine(id).id
    set({ engine })
    writeStored(engineKey, engine)
  },
  setActiveRun: (activeRunId) => set({ activeRunId }),
}))
