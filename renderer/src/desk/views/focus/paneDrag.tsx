// Dragging something from the dock over the panes. A press that hardly moves stays a click.
import { createContext, type PointerEvent, type ReactNode, useContext, useMemo, useRef, useState } from 'react'
import type { PaneSource } from '../../../../../shared/records/focus.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { toStyleLength } from '../../../lib/kit/place.ts'
import styles from './SplitGrid.module.css'

const THRESHOLD = 8

interface DragState {
  active: boolean
  source: PaneSource | null
  x: number
  y: number
  label: string
}
type DropResolver = (x: number, y: number, source: PaneSource) => void
interface DragTools {
  beginDrag(event: PointerEvent<HTMLElement>, source: PaneSource, label: string): void
  /** One at a time; null takes it away. */
  setDropResolver(resolver: DropResolver | null): void
}

const REST: DragState = { active: false, source: null, x: 0, y: 0, label: '' }
const StateContext = createContext(REST)
const ToolsContext = createContext<DragTools>({ beginDrag() {}, setDropResolver() {} })

/** For those who begin a drag: they do not draw anew while it moves. */
export const useDragTools = () => useContext(ToolsContext)
export const usePaneDrag = () => ({ ...useContext(StateContext), ...useContext(ToolsContext) })

/** The release of a drag over the tile where it began is no click on it. */
function swallowClick() {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('click', swallow, { capture: true, once: true })
  setTimeout(() => removeEventListener('click', swallow, { capture: true }))
}

/** A drag of the browser's own, of a picture or of marked text, would end this one. */
const keepPointer = (event: Event) => event.preventDefault()

export function PaneDragProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(REST)
  const resolver = useRef<DropResolver | null>(null)
  const tools = useMemo<DragTools>(
    () => ({
      setDropResolver(next) {
        resolver.current = next
      },
      beginDrag({ button, clientX, clientY, pointerId, currentTarget: tile }, source, label) {
        if (button !== 0) return
        let active = false
        const isFar = (event: globalThis.PointerEvent) => Math.hypot(event.clientX - clientX, event.clientY - clientY) >= THRESHOLD
        const onMove = (event: globalThis.PointerEvent) => {
          if (event.pointerId !== pointerId) return
          active ||= isFar(event)
          if (active) setState({ active, source, label, x: event.clientX, y: event.clientY })
        }
        const end = () => {
          removeEventListener('pointermove', onMove, true)
          removeEventListener('pointerup', onUp, true)
          removeEventListener('pointercancel', end, true)
          removeEventListener('dragstart', keepPointer, true)
          removeEventListener('keydown', onKey, true)
          setState(REST)
        }
        const onUp = (event: globalThis.PointerEvent) => {
          if (event.pointerId !== pointerId) return
          // A hand quicker than the window has moved without a move being heard.
          if (active || isFar(event)) {
            swallowClick()
            resolver.current?.(event.clientX, event.clientY, source)
          }
          end()
        }
        const onKey = (event: KeyboardEvent) => {
          if (event.key !== 'Escape' || !active) return
          event.preventDefault()
          event.stopPropagation()
          addEventListener('pointerup', swallowClick, { once: true })
          end()
        }
        addEventListener('pointermove', onMove, true)
        addEventListener('pointerup', onUp, true)
        addEventListener('pointercancel', end, true)
        addEventListener('dragstart', keepPointer, true)
        addEventListener('keydown', onKey, true)
        // From the press on: what lies in the panes, sites and editors, would keep a quick move or the release to itself.
        tile.setPointerCapture?.(pointerId)
      },
    }),
    [],
  )
  return (
    <ToolsContext value={tools}>
      <StateContext value={state}>{children}</StateContext>
    </ToolsContext>
  )
}

const iconOf = (source: PaneSource) =>
  source.type === 'widget' ? 'drag_indicator' : source.type === 'meet' ? 'videocam' : source.tab === 'add' ? 'add' : 'smart_toy'

/** What the hand holds. */
export function PaneDragGhost() {
  const { active, source, x, y, label } = useContext(StateContext)
  if (!active || !source) return null
  return (
    <div className={styles.ghost} style={{ left: toStyleLength(x), top: toStyleLength(y) }} aria-hidden="true">
      <SymbolIcon name={iconOf(source)} size={16} />
      <span>{label}</span>
    </div>
  )
}
