// A desk, room or document in a card: its mark, its title, and when it was changed.
import type { ReactNode } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import styles from './PlaceRow.module.css'

interface Props {
  icon: string
  tone?: Tone
  title: string
  detail: ReactNode
  onClick: () => void
  testid?: string
}

export const PlaceRow = ({ icon, tone, title, detail, onClick, testid }: Props) => (
  <button type="button" className={styles.row} onClick={onClick} data-testid={testid}>
    <span className={styles.mark}>
      <SymbolIcon name={icon} size={18} style={toneStyle(tone)} />
    </span>
    <span className={styles.words}>
      <b>{title}</b>
      <small>{detail}</small>
    </span>
  </button>
)

/** Rows that share the height of their card. */
export const Rows = ({ children }: { children: ReactNode }) => <div className={styles.rows}>{children}</div>
