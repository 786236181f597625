// A line of addresses. People whom the user knows, or who have written, are found while their name is typed.
import { type KeyboardEvent, useId, useState } from 'react'
import type { Invitee } from '../../../../shared/bookingText.ts'
import { join } from '../../lib/kit/join.ts'
import { findPeople, useKnownPeople } from '../../lib/services/knownPeople.ts'
import { addressOf, splitAddresses } from './addresses.ts'
import styles from './compose.module.css'

interface Props {
  id: string
  value: string
  placeholder?: string
  onChange(value: string): void
}
export function AddressInput({ id, value, placeholder, onChange }: Props) {
  const people = useKnownPeople()
  const listId = useId()
  const [isTyping, setTyping] = useState(false)
  const [active, setActive] = useState(0)
  // Of several the last one is being written.
  const [, before = '', typed = ''] = /^(.*[,;]\s*)?([^,;]*)$/s.exec(value) ?? []
  const found = isTyping ? findPeople(people, typed, splitAddresses(before).map(addressOf)) : []
  const highlighted = found[Math.min(active, found.length - 1)]
  const take = ({ name, email }: Invitee) => {
    const isPlain = name === email || /[,;:<>@()"]/.test(name)
    onChange(`${before}${isPlain ? email : `${name} <${email}>`}, `)
    setTyping(false)
    setActive(0)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const { key } = event
    if (!highlighted || event.metaKey || event.ctrlKey) return
    if (key === 'Enter' || key === 'Tab') take(highlighted)
    else if (key === 'Escape') setTyping(false)
    else if (key === 'ArrowDown' || key === 'ArrowUp') setActive((active + (key === 'ArrowDown' ? 1 : found.length - 1)) % found.length)
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <div className={styles.addresses}>
      <input
        id={id}
        type="text"
        role="combobox"
        aria-expanded={found.length > 0}
        aria-controls={listId}
        aria-autocomplete="list"
        aria-activedescendant={highlighted && `${listId}-${highlighted.email}`}
        autoComplete="off"
        value={value}
        placeholder={placeholder}
        onChange={(event) => {
          setTyping(true)
          onChange(event.target.value)
        }}
        onKeyDown={onKeyDown}
        onBlur={() => setTyping(false)}
      />
      <div id={listId} role="listbox" aria-label="People" className={styles.found} hidden={!found.length}>
        {found.map((person) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are those of the field
          // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field
          <div
            key={person.email}
            id={`${listId}-${person.email}`}
            role="option"
            aria-selected={person === highlighted}
            className={join(person === highlighted && styles.active)}
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => take(person)}
          >
            {person.name} <small>{person.email}</small>
          </div>
        ))}
      </div>
    </div>
  )
}
