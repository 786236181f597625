// A menu beside a page that can be put away. What the user chose last holds for all menus of that key; until then a narrow window has it away.
import { useState } from 'react'
import { toStyleLength } from '../../lib/kit/place.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

export interface MinimisableMenuOptions {
  /** Own pixels: a narrower window begins without the menu. */
  responsiveBreakpoint?: number
  defaultMinimized?: boolean
}

export function useMinimisableMenu(
  storageKey: string,
  { responsiveBreakpoint = 860, defaultMinimized = false }: MinimisableMenuOptions = {},
) {
  const [minimized, setMinimized] = useState(() => {
    const stored = readStored(storageKey)
    return stored === 0 || stored === 1 ? stored === 1 : defaultMinimized || toStyleLength(innerWidth) < responsiveBreakpoint
  })
  const set = (next: boolean) => {
    setMinimized(next)
    writeStored(storageKey, next ? 1 : 0)
  }
  return { minimized, minimize: () => set(true), restore: () => set(false), toggle: () => set(!minimized) }
}
