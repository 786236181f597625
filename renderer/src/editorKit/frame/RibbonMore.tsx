// The tabs of a ribbon that found no room.
import { type KeyboardEvent, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { MenuRow } from '../../lib/kit/Menu.tsx'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { AnchoredPopover } from '../bar/AnchoredPopover.tsx'
import { keepFocus } from '../bar/barState.ts'
import styles from './Ribbon.module.css'

/**
 * Offers the folded tabs of the ribbon as rows of a popover under a "More" button. It keeps just
 * the open flag; a chosen id goes to `onSelect`, which in RibbonBar is the same `select` the
 * visible tabs use.
 */
interface RibbonMoreProps {
  tabs: readonly { id: string; label: string }[]
  onSelect: (id: string) => void
  testid: string
}

/**
 * The popover is rendered only after a click, by which time the anchor ref holds the mounted
 * button.
 */
export function RibbonMore({ tabs, onSelect, testid }: RibbonMoreProps) {
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <button
        ref={anchor}
        type="button"
        aria-haspopup="menu"
        aria-expanded={open}
        className={styles.more}
        data-testid={`${testid}-tab-more`}
        onMouseDown={keepFocus}
        onClick={() => setOpen(!open)}
      >
        More <SymbolIcon name="expand_more" size={16} />
      </button>
      {open && (
        <AnchoredPopover anchor={anchor.current} onClose={() => setOpen(false)} role="menu" label="More tabs" minWidth={160}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the rows inside */}
          <div className={styles.moreList} onKeyDown={(event: KeyboardEvent<HTMLDivElement>) => void moveFocus(event, 'button')}>
            {tabs.map((tab) => (
              <MenuRow
                key={tab.id}
                label={tab.label}
                onMouseDown={keepFocus}
                onClick={() => {
                  // Closing comes first because selecting can change which tabs are folded, and
                  // RibbonBar removes this whole component when none are left.
                  setOpen(false)
                  onSelect(tab.id)
                }}
              />
            ))}
          </div>
        </AnchoredPopover>
      )}
    </>
  )
}
