// The tools at the left of an editor. Items that are close kin share a button, which shows the one used last.
import { type KeyboardEvent, type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { barTooltip, keepFocus } from '../bar/barState.ts'
import { rememberBeforeBar } from '../bar/beforeBar.ts'
import { READ_ONLY_REASON } from '../bar/commands.ts'
import { groupRailItems, resolve } from './groupRailItems.ts'
import styles from './Rail.module.css'
import { RailFlyout } from './RailFlyout.tsx'
import { panelId, SIDE_PANE_ID } from './shell.ts'
import type { RailEntry, RailItem } from './types.ts'

/**
 * Draws a vertical toolbar from items that `groupRailItems` turns into entries, one button each,
 * with the pinned ones in a separate block below. An entry with several members shows the active
 * or preferred one on its button and offers the rest in a RailFlyout, opened by a long press, the
 * corner button or a key. Clicks and menu choices both end in `activate`, which checks for
 * disabled items, reports the pick and runs the item. The state here covers just the tab stop, the
 * open flyout and the press timer.
 */
export interface ToolRailProps<Context> {
  items: readonly RailItem<Context>[]
  ctx: Context
  /** The tool in hand. */
  activeId?: string | undefined
  openPanels?: readonly string[]
  lastUsed?: Readonly<Record<string, string>>
  onFlyoutPick?: (flyout: string, id: string) => void
  readOnly?: boolean
  /** Above the items at the bottom. */
  abovePinned?: ReactNode
  footer?: ReactNode
  testid: string
  ariaLabel?: string
}

/** In a low window not all of them can be seen, and then a button below says so and brings the others. */
function RailTools({ children }: { children: ReactNode }) {
  const list = useRef<HTMLDivElement>(null)
  const [hidden, setHidden] = useState<'none' | 'below' | 'above'>('none')
  // Like the strip's reader in the ribbon, this keeps one identity so that the observer is set up
  // once.
  const read = useRef(() => {
    const own = list.current
    if (!own) return
    const below = own.scrollHeight - own.clientHeight - own.scrollTop
    // With 500px of tools in a 300px list, position 0 leaves 200 below and gives 'below'; position
    // 200 leaves 0 and gives 'above'. Up to one pixel of overflow counts as fitting. Halfway down
    // the answer is still 'below', so the button turns back to the top only at the end.
    setHidden(own.scrollHeight - own.clientHeight <= 1 ? 'none' : below > 1 ? 'below' : 'above')
  }).current
  useEffect(() => {
    const own = list.current
    if (!own) return
    read()
    const observer = new ResizeObserver(read)
    observer.observe(own)
    return () => observer.disconnect()
  }, [read])
  return (
    <>
      <div ref={list} className={styles.tools} data-hidden={hidden} onScroll={read}>
        {children}
      </div>
      {hidden !== 'none' && (
        <IconButton
          icon={hidden === 'below' ? 'expand_more' : 'expand_less'}
          label={hidden === 'below' ? 'More tools' : 'First tools'}
          small
          tabIndex={-1}
          onMouseDown={keepFocus}
          onClick={() => list.current?.scrollTo({ top: hidden === 'below' ? list.current.scrollHeight : 0, behavior: 'smooth' })}
        />
      )}
    </>
  )
}

/**
 * Milliseconds a button must be held before its flyout opens.
 */
const LONG_PRESS = 350
/**
 * Shared defaults, so that leaving out the prop does not make a new array on each render.
 */
const NONE: readonly string[] = []
const NO_PICKS = {}

export function ToolRail<Context>(props: ToolRailProps<Context>) {
  const {
    items,
    ctx,
    activeId,
    openPanels = NONE,
    lastUsed = NO_PICKS,
    readOnly = false,
    abovePinned,
    footer,
    testid,
    ariaLabel = 'Tools',
  } = props
  const rail = useRef<HTMLDivElement>(null)
  // Index of the one entry that Tab reaches. Focusing a button or moving by arrow key updates it.
  const [stop, setStop] = useState(0)
  // A single value, so opening one flyout replaces another. The key says which entry draws the
  // menu, and the element is what the menu is placed against.
  const [flyout, setFlyout] = useState<{ key: string; button: HTMLElement } | null>(null)
  const pressing = useRef<ReturnType<typeof setTimeout>>(undefined)
  /** The release after a long press is no press. */
  const heldLong = useRef(false)

  const entries = groupRailItems(items, ctx, lastUsed)
  // Entries can disappear when the context changes, and an index past the end would leave the rail
  // without a tab stop. With no entries this is -1, which matches nothing.
  const reachable = Math.min(stop, entries.length - 1)

  const locked = (item: RailItem<Context>) => readOnly && !item.readOnlySafe
  const isOff = (item: RailItem<Context>) => locked(item) || resolve(item.disabled ?? false, ctx)
  // An item's own reason comes before the general read-only one. An enabled item gives undefined
  // even if it has a reason text.
  const reasonOf = (item: RailItem<Context>) =>
    isOff(item) ? (resolve(item.disabledReason, ctx) ?? (locked(item) ? READ_ONLY_REASON : undefined)) : undefined
  // A panel counts as open when the list names either the panel it controls or the item itself.
  // The active tool counts as pressed whatever its kind.
  const isPressed = (item: RailItem<Context>) =>
    item.id === activeId ||
    (item.kind === 'panel' && openPanels.includes(item.controls ?? item.id)) ||
    (item.kind === 'panel' && openPanels.includes(item.id)) ||
    (item.kind === 'toggle' && !!item.pressed?.(ctx))

  const activate = (item: RailItem<Context>) => {
    // The buttons carry `aria-disabled` rather than `disabled`, so they can still be focused and
    // show their reason, but they also still receive clicks. This check is what stops those.
    if (isOff(item)) return
    // Reported before the item runs. The owner can record the pick as last used, which comes back
    // through `lastUsed` and decides the face of the button.
    if (item.flyout !== undefined) props.onFlyoutPick?.(item.flyout, item.id)
    void item.onSelect(ctx)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const to = { ArrowDown: reachable + 1, ArrowUp: reachable - 1, Home: 0, End: entries.length - 1 }[event.key]
    // Keys pressed in the footer, the content above the pinned items or a corner button do not
    // match and keep their own meaning.
    if (to === undefined || !entries.length || !(event.target as Element).matches('[data-rail-kind]')) return
    event.preventDefault()
    // Wraps at both ends: with 8 entries, up from 0 gives (-1 + 8) % 8 = 7.
    const next = (to + entries.length) % entries.length
    setStop(next)
    // The position in `entries` is used as the position in the page. That holds as long as pinned
    // entries come after the others in the array, because they are drawn after them.
    rail.current?.querySelectorAll<HTMLElement>('[data-rail-kind]')[next]?.focus()
  }

  const draw = (entry: RailEntry<Context>, index: number) => {
    // While a member of the group is in hand, its button shows that member, even if another was
    // preferred.
    const face = entry.members.find((member) => member.id === activeId) ?? entry.shown
    const off = isOff(entry.shown)
    const many = entry.members.length > 1
    const tip = barTooltip(
      face.label,
      face.shortcut,
      reasonOf(entry.shown),
      face.onOptions ? (face.optionsHint ?? 'Double-click for its options') : undefined,
    )
    const openFlyout = (button: HTMLElement) => setFlyout({ key: entry.key, button })
    const press = (event: PointerEvent<HTMLButtonElement>) => {
      heldLong.current = false
      // Holding matters only for the main button of the pointer and for entries that have
      // something to open.
      if (!many || event.button !== 0) return
      // Taken now because React clears `currentTarget` once the handler returns, long before the
      // timer fires.
      const button = event.currentTarget
      pressing.current = setTimeout(() => {
        heldLong.current = true
        openFlyout(button)
      }, LONG_PRESS)
    }
    // Serves both lifting the pointer and leaving the button, so a hold that slides off does not
    // open the menu.
    const release = () => clearTimeout(pressing.current)
    // A rule is drawn where the group changes between neighbours of the same block. The first
    // pinned entry gets none, since its predecessor belongs to the other block.
    const before = entries[index - 1]
    return (
      <div key={entry.key} className={styles.entry}>
        {before && before.pinned === entry.pinned && before.group !== entry.group && <hr />}
        <button
          type="button"
          tabIndex={index === reachable ? 0 : -1}
          aria-label={tip.replace(/\.?\n/g, '. ')}
          aria-disabled={off || undefined}
          aria-pressed={face.kind === 'action' ? undefined : entry.members.some(isPressed)}
          aria-haspopup={many ? 'menu' : face.dialog ? 'dialog' : undefined}
          aria-expanded={many ? flyout?.key === entry.key : undefined}
          // Names a panel only while it is there.
          aria-controls={
            face.kind === 'panel' && !face.dialog && isPressed(face)
              ? face.sidePane
                ? SIDE_PANE_ID
                : panelId(face.controls ?? face.id)
              : undefined
          }
          data-tip={tip}
          data-testid={face.testid ?? `${testid}-${face.id}`}
          data-rail-kind={entry.shown.kind}
          data-rail-role={face.role}
          className={join(styles.button, off && styles.off)}
          onMouseDown={keepFocus}
          onPointerDown={press}
          onPointerUp={release}
          onPointerLeave={release}
          onFocus={() => setStop(index)}
          onClick={() => {
            // After a long press the release still produces a click, which must not activate the
            // tool as well. A click while this entry's menu is open is ignored too: RailFlyout
            // does not treat presses inside the entry as outside, so the menu is still there.
            if (!heldLong.current && flyout?.key !== entry.key) activate(face)
            // Cleared here as well as on pointer down, because a click from the keyboard has no
            // pointer down before it.
            heldLong.current = false
          }}
          onDoubleClick={() => !isOff(face) && void face.onOptions?.(ctx)}
          onKeyDown={(event) => {
            // ArrowRight and Shift+F10 open the flyout from the keyboard. The rail's own handler
            // has no use for either, so the two do not compete.
            if (!many || !(event.key === 'ArrowRight' || (event.key === 'F10' && event.shiftKey))) return
            event.preventDefault()
            openFlyout(event.currentTarget)
          }}
        >
          <SymbolIcon name={face.icon} size={17} />
          {face.badge && (face.badge === 'dot' ? <i className={styles.dot} /> : <b className={styles.badge}>{face.badge}</b>)}
        </button>
        {many && (
          <button
            type="button"
            tabIndex={-1}
            aria-label={`More like ${face.label}`}
            className={styles.corner}
            data-testid={`${testid}-flyout-${face.flyout}`}
            onMouseDown={keepFocus}
            onClick={(event) => {
              // Relies on the corner following the tool's button directly in the markup. The menu
              // is placed against the large button, not this small one.
              const button = event.currentTarget.previousElementSibling
              if (flyout?.key === entry.key) setFlyout(null)
              else if (button instanceof HTMLElement) openFlyout(button)
            }}
          />
        )}
        {flyout?.key === entry.key && (
          <RailFlyout
            button={flyout.button}
            testid={`${testid}-flyout-menu`}
            label={face.label}
            onClose={() => setFlyout(null)}
            rows={entry.members.map((member) => ({
              id: member.id,
              label: member.label,
              icon: member.icon,
              shortcut: member.shortcut,
              checked: member === face,
              disabled: isOff(member),
              reason: reasonOf(member),
              testid: `${member.testid ?? `${testid}-${member.id}`}-flyout`,
              // Goes through `activate`, so a disabled member does nothing when chosen and a pick
              // from the menu is reported like one from the button.
              choose: () => activate(member),
            }))}
          />
        )}
      </div>
    )
  }
  return (
    <div
      ref={rail}
      role="toolbar"
      aria-orientation="vertical"
      aria-label={ariaLabel}
      data-tip-side="right"
      data-bar=""
      data-testid={testid}
      className={styles.rail}
      onFocus={rememberBeforeBar}
      onKeyDown={onKeyDown}
    >
      <RailTools>{entries.map((entry, index) => (entry.pinned ? null : draw(entry, index)))}</RailTools>
      <div className={styles.pinned}>
        {abovePinned}
        {entries.map((entry, index) => (entry.pinned ? draw(entry, index) : null))}
      </div>
      {footer && <div className={styles.footer}>{footer}</div>}
    </div>
  )
}
