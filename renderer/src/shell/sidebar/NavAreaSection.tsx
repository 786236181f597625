// One of the six areas of the sidebar: a head that leads to the area's own page, a chevron that folds it, and its content.
import { type ReactNode, useEffect, useId, useRef } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import styles from './NavAreaSection.module.css'

export interface NavAreaSectionProps {
  label: string
  icon: string
  /** Where the head leads. Without one it folds the area. */
  onActivate?: () => void
  open: boolean
  onToggle: () => void
  children: ReactNode
}

export function NavAreaSection({ label, icon, onActivate, open, onToggle, children }: NavAreaSectionProps) {
  const body = useId()
  const area = useRef<HTMLElement>(null)
  const wasOpen = useRef(open)
  // The last areas would open below the edge of the sidebar.
  useEffect(() => {
    if (open && !wasOpen.current) area.current?.scrollIntoView?.({ block: 'nearest' })
    wasOpen.current = open
  }, [open])
  const activate = () => {
    if (!onActivate) return onToggle()
    // Going somewhere never takes away what is in sight.
    if (!open) onToggle()
    onActivate()
  }
  const turn = `${open ? 'Collapse' : 'Expand'} ${label}`
  return (
    <section ref={area} aria-label={label}>
      <div className={styles.head} data-lasting>
        <button
          type="button"
          className={styles.name}
          onMouseDown={onActivate ? undefined : keepFocus}
          onClick={activate}
          {...(onActivate ? {} : { 'aria-expanded': open, 'aria-controls': body })}
        >
          <SymbolIcon name={icon} size={16} className={styles.icon} />
          {label}
        </button>
        <button
          type="button"
          className={styles.turn}
          aria-label={turn}
          data-tip={turn}
          aria-expanded={open}
          aria-controls={body}
          onMouseDown={keepFocus}
          onClick={onToggle}
        >
          <SymbolIcon name={open ? 'expand_less' : 'expand_more'} size={16} />
        </button>
      </div>
      <div id={body} hidden={!open} className={styles.body}>
        {children}
      </div>
    </section>
  )
}
