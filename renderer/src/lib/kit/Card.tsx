// Paper with a title row: icon, title, and one quiet thing at the right.
import type { ComponentProps, ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import styles from './Card.module.css'
import { join } from './join.ts'
import { type Tone, toneStyle } from './tones.ts'

export interface CardProps extends Omit<ComponentProps<'section'>, 'title'> {
  title?: ReactNode
  icon?: string
  tone?: Tone
  more?: ReactNode
}

export function Card({ title, icon, tone, more, className, children, ...rest }: CardProps) {
  return (
    <section className={join(styles.card, className)} {...rest}>
      {title && (
        <header>
          {icon && <SymbolIcon name={icon} size={16} style={toneStyle(tone)} />}
          <h3>{title}</h3>
          {more && <span className={styles.more}>{more}</span>}
        </header>
      )}
      {children}
    </section>
  )
}
