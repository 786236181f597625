// The desk's tools. They sleep as an icon in the quiet corner, open under the pointer, and can be torn off and put anywhere.
import { Fragment, type PointerEvent, useRef, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { shortcutLabel } from '../../../../../shared/commands.ts'
import type { Spot } from '../../../../../shared/placement/types.ts'
import { api } from '../../../lib/api/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { join } from '../../../lib/kit/join.ts'
import { MenuLine, MenuRow } from '../../../lib/kit/Menu.tsx'
import { toStyleLength } from '../../../lib/kit/place.ts'
import { useDeskActions } from '../../../lib/services/deskActions.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { WIDGET_KIND_LIST } from '../../../lib/widgetKinds.ts'
import { arrangeByType, cleanUpDesk } from '../../canvas/arrange/arrange.ts'
import { canvasElement } from '../../canvas/surface.ts'
import { fitAllToView, resetDeskView } from '../../canvas/views.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { followPress, isOnBar } from './dragFloating.ts'
import styles from './FloatingToolbar.module.css'
import { useClosing } from './useClosing.ts'

const CLOSE_AFTER = 320
const EDGE = 200

interface ToolbarAction {
  label: string
  icon: string
  color?: string | null
  shortcut?: string
  separatorAfter?: boolean
  run: () => unknown
}

const keys = (key: string) => shortcutLabel(['mod', key], api.platform)
const icons = new Map(WIDGET_KIND_LIST.map(({ label, icon }) => [label, icon]))

const ACTIONS: readonly ToolbarAction[] = [
  { label: 'Stack by type', icon: 'layers', run: () => arrangeByType('stacks') },
  { label: 'Tile by type', icon: 'grid_view', separatorAfter: true, run: () => arrangeByType('grid') },
  { label: 'Clean up', icon: 'auto_awesome', separatorAfter: true, run: () => cleanUpDesk() },
  // On a Mac the system hides the application with this chord.
  { label: 'Home', icon: 'home', shortcut: api.platform === 'darwin' ? undefined : keys('h'), run: fitAllToView },
  { label: 'Reset view', icon: 'center_focus_strong', shortcut: keys('0'), run: resetDeskView },
]

function useActions(): ToolbarAction[] {
  const sections = useWidgetStore(
    useShallow((state) => state.widgets.filter(({ kind, pinned, archived }) => kind === 'section' && !pinned && !archived)),
  )
  const { focusOn } = useWidgetStore.getState()
  const places = sections.map(({ id, title, color }, index): ToolbarAction => {
    const icon = icons.get(title) ?? 'crop_free'
    return { label: title || 'Section', icon, color, separatorAfter: index === sections.length - 1, run: () => focusOn(id) }
  })
  return [...places, ...ACTIONS]
}

/** Null while they stand in the corner. */
export const useToolbarPlace = createWindowStore<{ place: Spot | null }>(() => ({ place: null }))
const setPlace = (place: Spot | null) => useToolbarPlace.setState({ place })

export function FloatingToolbar() {
  const [open, setOpen] = useState(false)
  const place = useToolbarPlace((state) => state.place)
  const bar = useRef<HTMLDivElement>(null)
  const timer = useClosing(setOpen)

  const height = canvasElement()?.clientHeight ?? innerHeight
  const isFlat = !!place && (place.y < EDGE || place.y > height - EDGE)
  const enter = () => {
    clearTimeout(timer.current)
    setOpen(true)
  }
  const leave = () => {
    clearTimeout(timer.current)
    // The focus may go while the pointer stays.
    timer.current = setTimeout(() => bar.current?.matches(':hover') || setOpen(false), CLOSE_AFTER)
  }
  const onPointerDown = (event: PointerEvent) => {
    const own = bar.current
    // The layer of the desk's controls: it outlives the move out of the corner.
    const room = own?.closest<HTMLElement>('[data-desk-chrome]')
    if (event.button !== 0 || !own || !room || !isOnBar(event)) return
    const [from, at] = [room.getBoundingClientRect(), own.getBoundingClientRect()]
    const start = { x: toStyleLength(at.left - from.left), y: toStyleLength(at.top - from.top) }
    const within = (value: number, most: number) => Math.max(12, Math.min(value, most - 12))
    followPress(event.nativeEvent, (dx, dy) =>
      setPlace({ x: within(start.x + dx, room.clientWidth - 32), y: within(start.y + dy, room.clientHeight - 56) }),
    )
  }
  const isRight = !!place && place.x > (bar.current?.offsetParent?.clientWidth ?? 0) / 2
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only opens under the pointer or the focus, and is moved by the pointer
    <div
      ref={bar}
      className={join(styles.bar, isFlat && styles.flat, isRight && styles.right)}
      style={place ? { left: place.x, top: place.y } : undefined}
      data-docked={place ? undefined : ''}
      data-floating-menu
      data-edge-pan-quiet
      data-testid="floating-toolbar"
      onPointerEnter={enter}
      onPointerLeave={leave}
      // Whoever only comes by with the Tab key opens nothing.
      onFocus={() => clearTimeout(timer.current)}
      onBlur={leave}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !open) return
        event.preventDefault()
        setOpen(false)
        bar.current?.querySelector('button')?.focus()
      }}
      onPointerDown={onPointerDown}
      onDoubleClick={(event) => isOnBar(event) && setPlace(null)}
      onWheel={(event) => event.stopPropagation()}
    >
      <span
        className={styles.grip}
        data-tip={open ? undefined : place ? 'Drag to reposition · Double-click to put back' : 'Drag to put them elsewhere'}
      >
        <SymbolIcon name="drag_indicator" size={16} />
      </span>
      <IconButton small round icon="construction" label="Desk tools" aria-expanded={open} onClick={enter} />
      {open && <Strip isFlat={isFlat} close={() => setOpen(false)} />}
    </div>
  )
}

function Strip({ isFlat, close }: { isFlat: boolean; close: () => void }) {
  const actions = useActions()
  const deskId = useWidgetStore((state) => state.deskId)
  const { history } = useDeskActions()
  const all: ToolbarAction[] = [
    ...(history && deskId ? [{ label: 'History', icon: 'history', separatorAfter: true, run: () => history.run(deskId) }] : []),
    ...actions,
  ]
  const run = async (action: ToolbarAction) => {
    close()
    try {
      await action.run()
    } catch {
      tellNotSaved()
    }
  }
  return (
    <div className={styles.strip} data-no-drag role="menu" aria-label="Desk tools">
      {all.map((action, index) => {
        const { label, icon, color, shortcut, separatorAfter } = action
        // Two sections may have the same name.
        const key = `${index} ${label}`
        const style = color ? { color } : undefined
        return (
          <Fragment key={key}>
            {isFlat ? (
              <IconButton round icon={icon} label={label} keys={shortcut} style={style} onClick={() => run(action)} />
            ) : (
              <MenuRow
                tabIndex={0}
                label={label}
                picture={<SymbolIcon name={icon} size={16} style={style} />}
                end={shortcut}
                onClick={() => run(action)}
              />
            )}
            {separatorAfter && index < all.length - 1 && (isFlat ? <i className={styles.line} /> : <MenuLine />)}
          </Fragment>
        )
      })}
    </div>
  )
}
