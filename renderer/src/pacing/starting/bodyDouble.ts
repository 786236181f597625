// Quiet company: now and then one line that asks for nothing. On until the user has enough of it, or the window closes.
import { useEffect, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

const MINUTE = 60_000
const INTERVAL = 10 * MINUTE
/** The first line comes so much sooner. */
const HEAD_START = 8 * MINUTE
const SHOWN_MS = 12_000
const REMEMBERED = 5

interface BodyDouble {
  enabled: boolean
  lastTickAt: number | null
  toggle(): void
  triggerNow(): Promise<void>
}

export const useBodyDoubleStore = createWindowStore<BodyDouble>((set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let lines: string[] = []
  const wait = (ms: number) => {
    clearTimeout(timer)
    timer = setTimeout(() => void get().triggerNow(), ms)
  }
  const stop = () => {
    clearTimeout(timer)
    set({ enabled: false, lastTickAt: null })
  }
  return {
    enabled: false,
    lastTickAt: null,
    toggle() {
      if (get().enabled) return stop()
      set({ enabled: true, lastTickAt: null })
      wait(INTERVAL - HEAD_START)
    },
    async triggerNow() {
      if (!get().enabled) return
      set({ lastTickAt: Date.now() })
      wait(INTERVAL)
      // Nobody is told anything in a window that they do not see.
      if (document.hidden) return
      const answer = await api.bodyDouble.tick(openDeskId(), lines).catch(() => null)
      if (!answer || !get().enabled) return
      if ('line' in answer) {
        lines = [...lines, answer.line].slice(-REMEMBERED)
        showNotice({ text: answer.line, icon: 'eco', action: { label: 'Stop', run: stop } }, SHOWN_MS)
      } else if (!answer.ok && answer.needsApiKey) {
        stop()
        const action = { label: 'Open settings', run: () => openSettings('ai') }
        showNotice({ text: 'Body doubling needs an AI key.', icon: 'key', action }, SHOWN_MS)
      }
    },
  }
})

export function useBodyDouble() {
  const { enabled, lastTickAt, toggle, triggerNow } = useBodyDoubleStore()
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!enabled) return
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), 30_000)
    return () => clearInterval(timer)
  }, [enabled])
  const next = (lastTickAt ?? now - HEAD_START) + INTERVAL
  return { enabled, toggle, triggerNow, minutesUntilNext: enabled ? Math.max(0, Math.ceil((next - now) / MINUTE)) : null }
}
