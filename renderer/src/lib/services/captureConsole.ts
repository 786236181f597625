// Opens the window's quick way to file a thought, from anywhere and with words already in it.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

/** Where a capture comes from. */
export interface CaptureSource {
  deskId?: string
  deskTitle?: string
  sourceType?: string
  sourceRef?: string
  sourceUrl?: string
  /** What it is, when that is known already. */
  intentClass?: string
}

interface CaptureConsole {
  open: boolean
  /** Counts the openings: one that comes while it is still closing begins anew. */
  opening: number
  initialText: string
  initialNotes: string
  source: CaptureSource | null
  openConsole(text?: string, source?: CaptureSource | null, notes?: string): void
  close(): void
}

export const useCaptureConsoleStore = createWindowStore<CaptureConsole>((set) => ({
  open: false,
  opening: 0,
  initialText: '',
  initialNotes: '',
  source: null,
  openConsole: (initialText = '', source = null, initialNotes = '') =>
    set(({ opening }) => ({ open: true, opening: opening + 1, initialText, source, initialNotes })),
  close: () => set({ open: false, initialText: '', initialNotes: '', source: null }),
}))
