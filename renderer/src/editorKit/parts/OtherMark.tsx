// Where somebody else is in the document: a frame in their colour with their name.
import type { CSSProperties } from 'react'
import type { LivePerson } from '../../lib/documents/liveEditing.ts'
import styles from './OtherMark.module.css'

interface OtherMarkProps {
  person: LivePerson
  box: { x: number; y: number; w: number; h: number }
  /** Of the surface it stands on: line and name keep their size. */
  scale?: number
}

export function OtherMark({ person: { name, colour }, box, scale = 1 }: OtherMarkProps) {
  const place = {
    left: box.x,
    top: box.y,
    width: box.w,
    height: box.h,
    '--person': colour,
    '--one': `${1 / scale}px`,
    pointerEvents: 'none',
  }
  return (
    <span className={styles.mark} style={place as CSSProperties} data-testid="other-person">
      <span className={styles.name} style={{ scale: String(1 / scale) }}>
        {name}
      </span>
    </span>
  )
}
