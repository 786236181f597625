// The list under a text field in which somebody types "@".
import { createPortal } from 'react-dom'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import { toStyleLength } from '../kit/place.ts'
import { MENTION_ICONS } from './MentionChip.tsx'
import styles from './mentions.module.css'
import type { MentionAutocomplete } from './useMentionAutocomplete.ts'

export interface CaretPoint {
  left: number
  top: number
  bottom: number
}

const [WIDTH, HEIGHT] = [258, 210]

export function MentionPickerList({ mentions, at }: { mentions: MentionAutocomplete; at?: CaretPoint | null }) {
  if (!mentions.open) return null
  const place = at && {
    left: toStyleLength(Math.max(0, Math.min(at.left, innerWidth - WIDTH))),
    top: toStyleLength(Math.max(0, Math.min(at.bottom + 4, innerHeight - HEIGHT))),
  }
  const list = (
    <div className={join(styles.list, place && styles.floating)} style={place ?? undefined} role="listbox" aria-label="Mention">
      {mentions.candidates.map((candidate, index) => (
        <button
          key={`${candidate.kind} ${candidate.id}`}
          ref={(row) => {
            if (index === mentions.activeIndex) row?.scrollIntoView({ block: 'nearest' })
          }}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === mentions.activeIndex}
          className={styles.row}
          // Keeps the text field open.
          onPointerDown={(event) => event.preventDefault()}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => mentions.choose(candidate)}
        >
          <SymbolIcon name={candidate.icon || (MENTION_ICONS[candidate.kind] ?? 'link')} size={16} />
          <span>{candidate.title}</span>
          <small>{candidate.detail}</small>
        </button>
      ))}
    </div>
  )
  return place ? createPortal(list, document.body) : list
}
