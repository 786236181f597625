// The map of the desk and the way to what was touched last, above their button in the quiet corner.
import { type RefObject, useEffect, useRef, useState } from 'react'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { isTravelling } from '../../canvas/camera.ts'
import { DeskJumpList } from './DeskJumpList.tsx'
import { Minimap } from './Minimap.tsx'
import styles from './MinimapCorner.module.css'

const SHOWN_AFTER_MOVE = 2200
const HIDE_LIST_AFTER = 220

/** True for a while after every move of the desk, but not for the one that opens it. */
function useShownOnMove(corner: RefObject<HTMLElement | null>) {
  const [shown, setShown] = useState(false)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const hide = () => {
      clearTimeout(timer)
      setShown(false)
    }
    const stop = useWidgetStore.subscribe((state, before) => {
      const isMoved = state.panX !== before.panX || state.panY !== before.panY || state.zoom !== before.zoom
      // A view that travels by itself shows what it goes to: a map there would lie over it.
      const isLed = state.activeWidgetId !== before.activeWidgetId || isTravelling()
      const isOpening = !before.layoutHydratedFor || state.layoutHydratedFor !== before.layoutHydratedFor
      if (!isMoved || isOpening || isLed || state.dockInset !== before.dockInset) return
      setShown(true)
      clearTimeout(timer)
      timer = setTimeout(hide, SHOWN_AFTER_MOVE)
    })
    const onPress = (event: PointerEvent) => {
      const target = event.target as Element
      if (!corner.current?.contains(target) && target.closest('[data-canvas-surface]')) hide()
    }
    addEventListener('pointerdown', onPress, true)
    return () => {
      stop()
      clearTimeout(timer)
      removeEventListener('pointerdown', onPress, true)
    }
  }, [corner])
  return [shown, setShown] as const
}

export function MinimapCorner() {
  const corner = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState(false)
  const [moved, setMoved] = useShownOnMove(corner)
  const [listed, setListed] = useState(false)
  // While the list is open, a map that comes or goes below it would move it from under the pointer.
  const [movedBefore, setMovedBefore] = useState(false)
  const editing = useRef(false)
  const inside = useRef(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(
    () => () => {
      clearTimeout(timer.current)
      inside.current = false
      if (!editing.current) setListed(false)
    },
    [],
  )

  const hideSoon = () => {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => !editing.current && !inside.current && setListed(false), HIDE_LIST_AFTER)
  }
  const enter = () => {
    inside.current = true
    clearTimeout(timer.current)
    if (!listed) setMovedBefore(moved)
    setListed(true)
  }
  const leave = () => {
    inside.current = false
    hideSoon()
  }
  const close = () => {
    setOpened(false)
    setMoved(false)
    setMovedBefore(false)
  }
  const isShown = opened || (listed ? movedBefore : moved)
  // Its small pictures take their time to draw: once there, the map only hides. The next desk need not draw them unasked.
  const deskId = useWidgetStore((state) => state.deskId)
  const [mappedDesk, setMappedDesk] = useState<string | null>(null)
  if (isShown && mappedDesk !== deskId) setMappedDesk(deskId)
  const hasMap = mappedDesk !== null && mappedDesk === deskId
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only shows more while the pointer or the focus is here
    <span ref={corner} className={styles.corner} onPointerEnter={enter} onPointerLeave={leave} onFocus={enter} onBlur={leave}>
      {(listed || hasMap) && (
        <div className={styles.above}>
          {listed && (
            <DeskJumpList
              onEditing={(is) => {
                editing.current = is
                if (!is) hideSoon()
              }}
            />
          )}
          {hasMap && <Minimap isShown={isShown} onClose={close} />}
        </div>
      )}
      <IconButton
        small
        round
        icon="map"
        label={opened ? 'Hide minimap' : 'Show minimap'}
        on={opened}
        data-testid="minimap-fab-toggle"
        onClick={() => (opened ? close() : setOpened(true))}
      />
    </span>
  )
}
