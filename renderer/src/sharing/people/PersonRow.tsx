// Somebody who has access, with the way to take it away.
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './people.module.css'

interface PersonRowProps {
  name: string
  /** Gives the colour. */
  handle: string
  note?: string
  badge?: string
  removeLabel: string
  busy: boolean
  onRemove?: (() => void) | undefined
}

export function PersonRow({ name, handle, note, badge, removeLabel, busy, onRemove }: PersonRowProps) {
  return (
    <li className={styles.person}>
      <Avatar name={name} colour={colourOfPerson(handle)} small named={false} />
      <span className={styles.name}>
        {name}
        {note && <small>{note}</small>}
      </span>
      {badge && <Chip tone="good">{badge}</Chip>}
      {onRemove && <IconButton icon="person_remove" label={removeLabel} small disabled={busy} onClick={onRemove} />}
    </li>
  )
}
