import { useEffect } from 'react'
import type { SheetSession } from './session.ts'

/** The parts of the editor, and what takes the focus in each. */
const PLACES = [
  ['[data-testid="sheet-ribbon"]', '[role="tab"][aria-selected="true"]'],
  ['[data-testid="sheet-rail"]', '[tabindex="0"]'],
  ['[data-sheet-grid]', '[data-cell-field]'],
  ['[data-testid="sheet-tabs"]', '[role="tab"][aria-selected="true"]'],
] as const

/** F6 leads the keyboard from the cells to the tabs, the bar and the tools, since Tab belongs to the cells. */
export function useFocusPlaces(session: SheetSession): void {
  useEffect(() => {
    const shell = session.scroller.current?.closest<HTMLElement>('[data-office-shell]')
    if (!shell) return
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'F6' || event.ctrlKey || event.altKey || event.metaKey) return
      event.preventDefault()
      const at = PLACES.findIndex(([place]) => shell.querySelector(place)?.contains(document.activeElement))
      const next = PLACES.at((at + (event.shiftKey ? -1 : 1)) % PLACES.length)
      if (next) shell.querySelector<HTMLElement>(next.join(' '))?.focus({ preventScroll: true })
    }
    shell.addEventListener('keydown', onKey)
    return () => shell.removeEventListener('keydown', onKey)
  }, [session])
}
