// The menu of the items that share a button of the rail.
import { type KeyboardEvent, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { MenuRow, MenuSurface } from '../../lib/kit/Menu.tsx'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import { layers } from '../../lib/view/overlay.ts'
import { keepFocus } from '../bar/barState.ts'
import styles from './Rail.module.css'

/**
 * Lists the members of one rail entry in a menu portalled to the body, placed beside the entry's
 * button and focused as it appears. ToolRail builds the rows and owns the open state, so closing
 * means calling `onClose` and waiting to be unmounted. Escape, a press outside and a choice each
 * close the menu and hand focus back to the element that had it before the first render.
 */
interface FlyoutRow {
  id: string
  label: string
  icon: string
  shortcut?: string | undefined
  checked: boolean
  disabled: boolean
  reason?: string | undefined
  testid: string
  choose: () => void
}

interface RailFlyoutProps {
  button: HTMLElement
  rows: readonly FlyoutRow[]
  label: string
  testid: string
  onClose: () => void
}

export function RailFlyout({ button, rows, label, testid, onClose }: RailFlyoutProps) {
  const menu = useRef<HTMLDivElement>(null)
  const close = useRef(onClose)
  close.current = onClose
  /** The button after a key, the work after a press. */
  const [before] = useState(() => document.activeElement)
  const giveBack = useCallback(() => before instanceof HTMLElement && before.focus({ preventScroll: true }), [before])

  useLayoutEffect(() => {
    const own = menu.current
    if (!own) return
    const at = button.getBoundingClientRect()
    const { width, height } = own.getBoundingClientRect()
    // The menu sits 4px right of the button, pulled in at the window's edges. With a button top of
    // 700, a window height of 800 and a menu height of 300, top is min(700, 496) = 496. A menu
    // taller than the window starts at 4.
    own.style.left = `${toStyleLength(Math.min(at.right + 4, innerWidth - width - 4))}px`
    own.style.top = `${toStyleLength(Math.max(4, Math.min(at.top, innerHeight - height - 4)))}px`
    own.querySelector<HTMLElement>('button:not([aria-disabled])')?.focus({ preventScroll: true })
  }, [button])

  useEffect(() => {
    const onPress = (event: PointerEvent) => {
      const target = event.target as Node
      // The button's parent also holds the corner button. Closing on that press would let the
      // click that follows open the menu again.
      if (menu.current?.contains(target) || button.parentElement?.contains(target)) return
      close.current()
      giveBack()
    }
    addEventListener('pointerdown', onPress, true)
    return () => removeEventListener('pointerdown', onPress, true)
  }, [button, giveBack])

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    event.stopPropagation()
    if (event.key === 'Escape') {
      event.preventDefault()
      onClose()
      giveBack()
    } else moveFocus(event, 'button')
  }
  return createPortal(
    <MenuSurface
      ref={menu}
      aria-label={label}
      className={styles.flyout}
      style={{ zIndex: layers.menu }}
      data-testid={testid}
      onMouseDown={keepFocus}
      onKeyDown={onKeyDown}
    >
      {rows.map((row) => (
        <MenuRow
          key={row.id}
          role="menuitemradio"
          aria-checked={row.checked}
          label={row.label}
          icon={row.icon}
          end={row.shortcut}
          disabled={row.disabled}
          {...(row.reason && { hint: row.reason })}
          data-testid={row.testid}
          onClick={() => {
            // Focus goes back before the work starts, so a choice that moves focus itself has the
            // last word.
            onClose()
            giveBack()
            row.choose()
          }}
        />
      ))}
    </MenuSurface>,
    document.body,
  )
}
