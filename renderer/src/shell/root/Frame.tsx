// The frame of the window: bars, sidebar and assistant around the sheet that holds the work. Other areas fill its places.
import { type ReactNode, useEffect, useRef } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { skipTo } from '../../lib/kit/skipTo.ts'
import type { SlotPlace } from '../../lib/view/slot.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './Frame.module.css'
import { nextScreenShown } from './nextScreen.ts'
import { slotsAt } from './registry.ts'
import { isNarrow, liesOver, useMeasuredRoom, useShellRoom } from './shellRoom.ts'

function Fill({ place, fullBleed }: { place: SlotPlace; fullBleed: boolean }) {
  return slotsAt(place).map(({ name, component: Piece }) => (
    <ErrorBoundary key={name} scope="piece">
      <Piece fullBleed={fullBleed} />
    </ErrorBoundary>
  ))
}

/** Whoever comes to a place by the palette or by a key has the focus nowhere: their next Tab is meant for that place, not for the top bar. */
function useWorkFirst(work: React.RefObject<HTMLElement | null>) {
  useEffect(() => {
    const begin = (byDialog: boolean) => {
      const at = document.activeElement
      // The palette, or the dialog of a new desk, gives the focus back, perhaps to a tab or a row beside the new place.
      const isElsewhere = at === document.body || (byDialog && !work.current?.contains(at))
      if (isElsewhere && !document.querySelector('[aria-modal="true"]')) skipTo(work.current)
    }
    return useViewStore.subscribe(({ view }, before) => {
      if (view === before.view) return
      const byDialog = document.querySelector('[aria-modal="true"]') !== null
      // The focus of what has just closed comes back within a frame.
      requestAnimationFrame(() => requestAnimationFrame(() => begin(byDialog)))
      // What had it on the old screen goes with that, once the next one has loaded.
      void nextScreenShown().then(() => begin(false))
    })
  }, [work])
}

export function Frame({ fullBleed, children }: { fullBleed: boolean; children: ReactNode }) {
  const fill = (place: SlotPlace) => <Fill place={place} fullBleed={fullBleed} />
  const work = useRef<HTMLElement>(null)
  const whole = useRef<HTMLDivElement>(null)
  const assistant = useRef<HTMLDivElement>(null)
  useMeasuredRoom(whole, assistant)
  useWorkFirst(work)
  const isOver = useShellRoom(liesOver)
  const narrow = useShellRoom(isNarrow)
  return (
    <div
      ref={whole}
      className={styles.window}
      data-full-bleed={fullBleed || undefined}
      data-assistant-over={isOver || undefined}
      data-narrow={narrow || undefined}
    >
      <button type="button" className={styles.skip} data-lasting onClick={() => skipTo(work.current)}>
        Skip to the work
      </button>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the keyboard where it is */}
      <header className={`zv-top-bar ${styles.top}`} onMouseDown={keepFocus}>
        {fill('top-start')}
        {fill('top-middle')}
        <span className={styles.grow} />
        {fill('top-end')}
      </header>
      <div className={styles.side}>{fill('sidebar')}</div>
      <div className={styles.beside}>{fill('beside-sidebar')}</div>
      <main ref={work} className={styles.sheet}>
        {children}
      </main>
      <div ref={assistant} className={styles.assistant}>
        {fill('assistant')}
      </div>
      <div className={styles.tray}>{fill('tray')}</div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the same */}
      <footer className={styles.foot} onMouseDown={keepFocus}>
        {fill('footer-start')}
        <span className={styles.grow} />
        {fill('footer-end')}
      </footer>
    </div>
  )
}
