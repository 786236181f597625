// A button of a strip that opens a list of things to do or to choose from.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { AnchoredPopover } from './AnchoredPopover.tsx'
import styles from './Bar.module.css'
import { controlAttributes, keepFocus, useBarControl, visibleLabel } from './barState.ts'
import type { BarControl, BarMenuItem } from './types.ts'

export interface BarDropdownMenuProps extends BarControl {
  showLabel?: boolean
  /** The present choice, shown instead of the label. */
  valueLabel?: string
  items: readonly (BarMenuItem | 'sep')[]
  /** The least width of the button, so that it keeps its size while the choice changes. */
  width?: number
  /** Only the arrow, beside the field it belongs to. */
  bare?: boolean
}

export function BarDropdownMenu({ showLabel = true, valueLabel, items, width, bare, ...control }: BarDropdownMenuProps) {
  const state = useBarControl(control)
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState<'pointer' | 'keys' | null>(null)
  const words = valueLabel ?? (showLabel ? visibleLabel(control.label) : undefined)
  return (
    <>
      <button
        ref={anchor}
        type="button"
        aria-haspopup="menu"
        aria-expanded={open !== null}
        className={join(styles.button, styles.menuButton, words !== undefined && styles.worded, bare && styles.bare, open && styles.open)}
        style={width ? { width } : undefined}
        onMouseDown={keepFocus}
        onClick={(event) => setOpen(open ? null : event.detail ? 'pointer' : 'keys')}
        {...controlAttributes(control, state, 'menu', valueLabel)}
      >
        {control.icon && !bare && <SymbolIcon name={control.icon} size={16} />}
        {words !== undefined && <span className={styles.value}>{words}</span>}
        <SymbolIcon name="arrow_drop_down" size={16} className={styles.arrow} />
      </button>
      {open && (
        <AnchoredPopover
          anchor={anchor.current}
          onClose={() => setOpen(null)}
          role="menu"
          label={visibleLabel(control.label)}
          minWidth={200}
          {...(control.testid && { testid: `${control.testid}-menu` })}
        >
          <BarMenuList
            items={items}
            takesFocus={open === 'keys'}
            onChosen={() => {
              setOpen(null)
              if (open === 'keys') anchor.current?.focus({ preventScroll: true })
            }}
          />
        </AnchoredPopover>
      )}
    </>
  )
}

interface BarMenuListProps {
  items: readonly (BarMenuItem | 'sep')[]
  takesFocus: boolean
  /** Before the chosen item runs. */
  onChosen: () => void
}

/** The rows of such a list, also for popovers of their own. */
export function BarMenuList({ items, takesFocus, onChosen }: BarMenuListProps) {
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const chosen = list.current?.querySelector<HTMLElement>('[aria-checked=true]')
    chosen?.scrollIntoView({ block: 'nearest' })
    if (takesFocus) (chosen ?? list.current?.querySelector<HTMLElement>('button:not(:disabled)'))?.focus({ preventScroll: true })
  }, [takesFocus])
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => void moveFocus(event, 'button')
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the rows inside
    <div ref={list} className={styles.list} onKeyDown={onKeyDown} onMouseDown={keepFocus}>
      {items.map((item, index) => {
        // biome-ignore lint/suspicious/noArrayIndexKey: separators have nothing else
        if (item === 'sep') return <hr key={`sep${index}`} />
        const choice = item.active !== undefined
        const picture = item.preview ?? (item.icon && <SymbolIcon name={item.icon} size={16} />)
        return (
          // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a choice has the role that supports it
          <button
            key={`${item.label}${item.testid ?? ''}`}
            type="button"
            role={choice ? 'menuitemradio' : 'menuitem'}
            aria-checked={choice ? item.active : undefined}
            disabled={item.disabled}
            title={item.hint}
            data-testid={item.testid}
            className={item.active ? styles.chosen : undefined}
            onClick={() => {
              onChosen()
              void item.run()
            }}
          >
            <span className={styles.lead}>{picture || (item.active && <SymbolIcon name="check" size={16} />)}</span>
            <span className={styles.value}>{item.label}</span>
            {item.shortcut && <small>{item.shortcut}</small>}
            {item.active && picture && <SymbolIcon name="check" size={16} />}
          </button>
        )
      })}
    </div>
  )
}
