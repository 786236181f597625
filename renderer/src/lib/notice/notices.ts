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
  /** It was given no time. */
  lasts: boolean
  /** How many ask for a quiet window, such as slides that are shown to others. */
  held: number
  /** With a time in milliseconds it goes by itself, unless another has replaced it; else it stays until dismissed. */
  show(notice: WindowNotice, durationMs?: number): void
  /** `only`: that one, when it is still there. */
  clear(only?: WindowNotice | null): void
}

/** What has gone wrong, or asks for something. */
const isPressing = ({ icon, action }: WindowNotice) => icon === 'error' || icon === 'warning' || action !== undefined

/** One message at a time: what only informs waits until the toast with its Undo has gone. Nothing comes before an audience. */
export const isNoticeWaiting = ({ notice, held }: Pick<NoticeStore, 'notice' | 'held'>, undoShown: boolean): boolean =>
  notice !== null && (held > 0 || (undoShown && !isPressing(notice)))

export const useNoticeStore = createWindowStore<NoticeStore>((set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let time: number | undefined
  /** What is pressing comes back after a message that only informs. */
  let covered: [notice: WindowNotice, durationMs: number | undefined] | null = null
  const end = () => {
    clearTimeout(timer)
    const [notice, durationMs] = covered ?? []
    covered = null
    if (notice) get().show(notice, durationMs)
    else set({ notice: null })
  }
  return {
    notice: null,
    lasts: false,
    held: 0,
    show(notice, durationMs) {
      // The toast with its Undo says it already.
      if (!notice.action && useUndoStore.getState().toast?.label === notice.text) return
      clearTimeout(timer)
      const { notice: before, lasts: isOpen } = get()
      const lasts = !durationMs || durationMs <= 0
      const isInPassing = !lasts || !notice.action
      // What waits for an answer goes on waiting behind whatever passes by or asks for none.
      const isAsking = isInPassing && !!covered?.[0].action && !covered[1]
      if (isInPassing && before && isPressing(before) && (!isPressing(notice) || (isOpen && before.action))) {
        if (!isAsking) covered = [before, time]
      } else if (isPressing(notice) && !isAsking) covered = null
      time = durationMs
      set({ notice, lasts })
      if (lasts) return
      const endInTime = () => {
        if (get().notice !== notice) return
        // Nobody could read it yet.
        if (isNoticeWaiting(get(), useUndoStore.getState().toast !== null)) timer = setTimeout(endInTime, durationMs)
        else end()
      }
      timer = setTimeout(endInTime, durationMs)
    },
    clear(only) {
      if (only && covered?.[0] === only) covered = null
      if (only === undefined || (only && get().notice === only)) end()
    },
  }
})

/** Keeps notices back until the returned function is called. */
export function holdNotices(): () => void {
  useNoticeStore.setState(({ held }) => ({ held: held + 1 }))
  return () => useNoticeStore.setState(({ held }) => ({ held: held - 1 }))
}

export const showNotice = (notice: WindowNotice, durationMs?: number) => useNoticeStore.getState().show(notice, durationMs)
