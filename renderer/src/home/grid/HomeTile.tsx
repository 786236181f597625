// One card at its place, with what arranging adds to it.
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type PointerEvent,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { nudgeSlot, removeSlot, setSlotConfig, setSlotSize } from '../layout/layoutStore.ts'
import type { Cell } from '../layout/packing.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import { HOME_SIZES, type HomeWidgetSlot, type SlotConfig } from '../types.ts'
import styles from './HomeTile.module.css'
import { setUpSlot } from './setUp.ts'
import { menuOfSlot, openActionOf } from './slotActions.ts'
import { TileBody } from './TileBody.tsx'

interface Props {
  slot: HomeWidgetSlot
  dashboard: DashboardId
  cell: Cell
  cols: number
  /** Which one to appear; null: it is there at once. */
  turn: number | null
  /** Removed, and fading. */
  leaving: boolean
  arranging: boolean
  selected: boolean
  isNew: boolean
  held: boolean
  settling: boolean
  onPress: () => void
  onGrab: (event: PointerEvent<HTMLElement>, slot: HomeWidgetSlot) => void
  onSwap: (key: string) => void
  addCard: (widget: string) => void
}

const EDITABLE = 'input, textarea, [contenteditable="true"], webview, controlledframe, iframe'
const INTERACTIVE = `button, a, select, label, [role=button], [data-live-card], ${EDITABLE}`

export function HomeTile(props: Props) {
  const { slot, dashboard, cell, cols, leaving, arranging, selected, isNew, held, settling, onPress, onGrab, onSwap, addCard } = props
  const { key, widget, size } = slot
  const { name, sizes, config } = homeWidgetDef(widget)
  const { w, h } = HOME_SIZES[size]
  const nextSize = sizes[(sizes.indexOf(size) + 1) % sizes.length] ?? size

  const onClick = (event: MouseEvent) => {
    if (arranging) onPress()
    else if (!event.defaultPrevented && !(event.target as Element).closest(INTERACTIVE)) openActionOf(slot)?.()
  }
  const onContextMenu = (event: MouseEvent) => {
    if (event.defaultPrevented || (event.target as Element).closest(EDITABLE)) return
    event.preventDefault()
    openMenu(event, menuOfSlot(dashboard, slot, onSwap), { label: name })
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (!arranging || event.target !== event.currentTarget) return
    const by = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key] as -1 | 1 | undefined
    if (by) nudgeSlot(dashboard, key, by)
    else if (event.key === 'Delete' || event.key === 'Backspace') removeSlot(dashboard, key)
    else return
    event.preventDefault()
  }
  const own = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (isNew) own.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }, [isNew])
  const [turn] = useState(props.turn)
  const place = { '--at-col': cell.col, '--at-row': cell.row, '--w': Math.min(w, cols), '--h': h, '--n': turn ?? 0 } as CSSProperties
  return (
    <>
      {held && <div className={styles.room} style={place} />}
      {/* biome-ignore lint/a11y/useSemanticElements: a card is no set of fields */}
      <div
        ref={own}
        role="group"
        aria-label={name}
        tabIndex={arranging ? 0 : undefined}
        className={join(
          styles.tile,
          turn === null && styles.still,
          leaving && styles.leaving,
          arranging && styles.arranging,
          selected && styles.selected,
          isNew && styles.added,
          held && styles.held,
          settling && styles.settling,
        )}
        style={place}
        inert={leaving}
        data-testid={leaving ? undefined : `home-card-${widget}`}
        data-size={size}
        onClick={onClick}
        onContextMenu={onContextMenu}
        onKeyDown={onKeyDown}
        onPointerDown={arranging ? (event) => onGrab(event, slot) : undefined}
      >
        <div className={styles.content} inert={arranging}>
          <Content slot={slot} dashboard={dashboard} addCard={addCard} />
        </div>
        {arranging && (
          <div className={styles.tools}>
            {sizes.length > 1 && (
              <button
                type="button"
                className={styles.size}
                aria-label={`Change size of ${name}, currently ${HOME_SIZES[size].label}`}
                data-tip={`Size: ${HOME_SIZES[size].label}. Click for the next size`}
                onClick={(event) => {
                  event.stopPropagation()
                  setSlotSize(dashboard, key, nextSize)
                }}
              >
                {HOME_SIZES[size].label}
              </button>
            )}
            {config && (
              <IconButton
                small
                icon="edit"
                label={`Edit ${name}`}
                onClick={(event) => {
                  event.stopPropagation()
                  void setUpSlot(dashboard, slot)
                }}
              />
            )}
            <IconButton
              small
              icon="close"
              label={`Remove ${name}`}
              onClick={(event) => {
                event.stopPropagation()
                removeSlot(dashboard, key)
              }}
            />
          </div>
        )}
      </div>
    </>
  )
}

const NOTHING: SlotConfig = {}

/** Apart from its place: moving a card draws no content anew. */
const Content = memo(function Content({ slot, dashboard, addCard }: Pick<Props, 'slot' | 'dashboard' | 'addCard'>) {
  const { key, widget, size, config = NOTHING } = slot
  const setConfig = useCallback((next: SlotConfig) => setSlotConfig(dashboard, key, next), [dashboard, key])
  return <TileBody widget={widget} size={size} config={config} setConfig={setConfig} addCard={addCard} />
})
