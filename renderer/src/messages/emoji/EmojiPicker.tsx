// Emoji to pick from, by group or by a word.
import { type RefObject, useMemo, useState } from 'react'
import { Popover } from '../../lib/kit/Popover.tsx'
import { takeFirst } from '../../lib/kit/takeFirst.ts'
import { findEmoji } from './emojiList.ts'
import styles from './pickers.module.css'

interface Props {
  anchor: RefObject<Element | null>
  onPick(emoji: string): void
  onClose(): void
}

export default function EmojiPicker({ anchor, onPick, onClose }: Props) {
  const [query, setQuery] = useState('')
  const groups = useMemo(() => findEmoji(query), [query])
  return (
    <Popover anchor={anchor} side="above" align="start" label="Emoji" className={styles.emoji} onClose={onClose}>
      <input
        type="search"
        className="zv-field"
        aria-label="Search emoji"
        placeholder="Search emoji…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={takeFirst}
      />
      <div className={styles.groups}>
        {groups.map(({ name, emoji }) => (
          <section key={name} style={{ containIntrinsicSize: `auto ${24 + Math.ceil(emoji.length / 8) * 32}px` }}>
            <h3>{name}</h3>
            <div>
              {emoji.map((one) => (
                <button key={one.sign} type="button" title={one.name} aria-label={one.name} onClick={() => onPick(one.sign)}>
                  {one.sign}
                </button>
              ))}
            </div>
          </section>
        ))}
        {!groups.length && <p>No emoji for these words.</p>}
      </div>
    </Popover>
  )
}
