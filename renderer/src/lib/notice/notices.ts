// One short message at a time, in the lower right corner of the window. Any part of the window may raise it.
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { useUndoStore } from '../undo/undo.ts'

export interface WindowNotice {
  text: string
  /** "check_circle" unless given; "warning" and "error" colour the notice's icon. */
  icon?: string
  action?: { label: string; run: () => unknown }
}

interface NoticeStore {
  notice: WindowNotice | null
  /** With a time in milliseconds it goes by itself, unless another has replaced it; else it stays until dismissed. */
  show(notice: WindowNotice, durationMs?: number): void
  clear(): void
}

export const useNoticeStore = createWindowStore<NoticeStore>((set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    notice: null,
    show(notice, durationMs) {
      // The toast with its Undo says it already.
      if (!notice.action && useUndoStore.getState().toast?.label === notice.text) return
      clearTimeout(timer)
      set({ notice })
      if (durationMs && durationMs > 0) {
        timer = setTimeout(() => {
          if (get().notice === notice) set({ notice: null })
        }, durationMs)
      }
    },
    clear() {
      clearTimeout(timer)
      set({ notice: null })
    },
  }
})

export const showNotice = (notice: WindowNotice, durationMs?: number) => useNoticeStore.getState().show(notice, durationMs)
