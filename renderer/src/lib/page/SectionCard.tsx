// A card of a hub or dashboard: its title with a picture, one quiet action, and the content.
import type { ReactNode } from 'react'
import { EntityIcon } from '../catalogue/EntityIcon.tsx'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import { type Accent, accentStyle } from './accents.ts'
import styles from './SectionCard.module.css'

export interface SectionCardProps {
  title?: string
  icon?: string
  entity?: { kind: string; id: string }
  tone?: Accent
  action?: { label: string; onClick: () => void }
  trailing?: ReactNode
  className?: string
  /** Replaces the padding and the scrolling of the body. */
  bodyClassName?: string
  testId?: string
  /** Takes the height of its parent; the body scrolls. */
  fill?: boolean
  children?: ReactNode
}

export function SectionCard(props: SectionCardProps) {
  const { title, icon, entity, tone, action, trailing, className, bodyClassName, testId, fill, children } = props
  return (
    <section className={join(styles.card, fill && styles.fill, className)} data-testid={testId}>
      {title && (
        <header>
          {entity ? (
            <EntityIcon kind={entity.kind} id={entity.id} size={18} fallback={icon} style={accentStyle(tone)} />
          ) : (
            icon && <SymbolIcon name={icon} size={16} style={accentStyle(tone)} />
          )}
          <h3>{title}</h3>
          <span className={styles.end}>
            {trailing}
            {action && (
              <button type="button" onClick={action.onClick}>
                {action.label}
              </button>
            )}
          </span>
        </header>
      )}
      <div className={bodyClassName ?? join(styles.body, title && styles.underTitle)}>{children}</div>
    </section>
  )
}
