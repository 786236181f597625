// How a list is shown: behind one button of the widget's header, or at the top of the list where there is no header.
import { type ReactNode, useRef, useState } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './ListOptions.module.css'

export function ListOptionsButton({ children }: { children: ReactNode }) {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  return (
    <span className={styles.sleeping} data-no-drag>
      <IconButton
        ref={button}
        small
        icon="tune"
        iconSize={14}
        label="How this list is shown"
        aria-haspopup="dialog"
        aria-expanded={open}
        on={open || undefined}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover anchor={button} onClose={() => setOpen(false)} align="end" label="How this list is shown" className={styles.panel}>
          {children}
        </Popover>
      )}
    </span>
  )
}

export const ListOptionsBar = ({ children }: { children: ReactNode }) => (
  <div className={join(styles.panel, styles.bar)} data-no-drag>
    {children}
  </div>
)
