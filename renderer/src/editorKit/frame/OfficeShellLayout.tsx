// The frame around every editor: bar on top, rail at the left, the work, and panels and panes beside or over it.
import { type ReactNode, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import { walkByF6 } from '../bar/beforeBar.ts'
import { undoBesideWork } from '../bar/menuKeys.ts'
import styles from './Shell.module.css'
import { ASIDE_NARROW_BELOW, SHEETS_BELOW, ShellContext, type ShellLayer, type ShellState } from './shell.ts'

export interface OfficeShellLayoutProps {
  bar: ReactNode
  rail: ReactNode
  children: ReactNode
  leftAside?: ReactNode
  asideLabel?: string
  bottom?: ReactNode
  panels?: ReactNode
  rightPane?: ReactNode
  testid: string
}

interface Measured {
  width: number
  height: number
  pillCorner: boolean
}

/** The floating buttons of the window stand within this distance of its lower right corner. */
const CORNER = { right: 66, bottom: 130 }

function measure(element: HTMLElement): Measured {
  const { right, bottom } = element.getBoundingClientRect()
  const pillCorner = toStyleLength(innerWidth - right) < CORNER.right && toStyleLength(innerHeight - bottom) < CORNER.bottom
  return { width: element.offsetWidth, height: element.offsetHeight, pillCorner }
}

export function OfficeShellLayout(props: OfficeShellLayoutProps) {
  const { bar, rail, children, leftAside, asideLabel = 'Navigator', bottom, panels, rightPane, testid } = props
  const root = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<Measured>({ width: 0, height: 0, pillCorner: false })
  const [front, setFront] = useState<ShellLayer>('side')
  const [asideShown, setAsideShown] = useState(false)

  useLayoutEffect(() => {
    const element = root.current
    if (!element) return
    const update = () => {
      const next = measure(element)
      // Equal figures keep the old object, so that nothing below draws again.
      setSize((now) => (now.width === next.width && now.height === next.height && now.pillCorner === next.pillCorner ? now : next))
    }
    update()
    const observer = new ResizeObserver(update)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  const raise = useCallback((layer: ShellLayer) => setFront(layer), [])
  const sheetPanels = size.width > 0 && size.width < SHEETS_BELOW
  const narrow = size.width > 0 && size.width < ASIDE_NARROW_BELOW
  const shell = useMemo<ShellState>(() => ({ ...size, sheetPanels, raise }), [size, sheetPanels, raise])

  return (
    <ShellContext value={shell}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the controls in it */}
      <div
        ref={root}
        className={styles.shell}
        data-office-shell=""
        data-testid={testid}
        onKeyDown={(event) => (undoBesideWork(event.nativeEvent) || walkByF6(event)) && event.stopPropagation()}
      >
        {bar}
        <div className={styles.row}>
          {rail}
          {leftAside && (
            <aside aria-label={asideLabel} className={join(styles.aside, narrow && styles.asideOver)} hidden={narrow && !asideShown}>
              {leftAside}
            </aside>
          )}
          <div className={styles.main} data-testid={`${testid}-main`}>
            {leftAside && narrow && (
              <IconButton
                icon="side_navigation"
                label={`${asideShown ? 'Hide' : 'Show'} ${asideLabel}`}
                aria-expanded={asideShown}
                className={styles.asideToggle}
                data-testid={`${testid}-aside-toggle`}
                onClick={() => setAsideShown(!asideShown)}
              />
            )}
            <div className={styles.body}>
              {children}
              {panels && (
                <div
                  className={join(styles.panels, sheetPanels && styles.panelsOver)}
                  data-front={sheetPanels && front === 'panels' ? 'true' : undefined}
                  data-testid={`${testid}-panels`}
                >
                  {panels}
                </div>
              )}
            </div>
            {bottom && (
              <div
                className={styles.bottom}
                data-pill-clear={size.pillCorner && !rightPane ? '' : undefined}
                style={size.pillCorner && !rightPane ? { paddingRight: 'var(--zv-pill-clear-right, 0px)' } : undefined}
              >
                {bottom}
              </div>
            )}
          </div>
          {rightPane}
        </div>
      </div>
    </ShellContext>
  )
}
