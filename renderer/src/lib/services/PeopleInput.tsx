// A text field that finds people while their name is typed. Keys that choose none of them are the caller's.
import { type ComponentProps, type KeyboardEvent, useId, useState } from 'react'
import type { Invitee } from '../../../../shared/bookingText.ts'
import { join } from '../kit/join.ts'
import { findPeople } from './knownPeople.ts'
import styles from './PeopleInput.module.css'

interface Props extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  people: readonly Invitee[]
  value: string
  /** The part of the value that names the next person. */
  typed: string
  /** The addresses that are in already. */
  taken: readonly string[]
  onChange(value: string): void
  onTake(person: Invitee): void
}
export function PeopleInput({ people, value, typed, taken, onChange, onTake, onKeyDown, onBlur, ...input }: Props) {
  const listId = useId()
  const [isTyping, setTyping] = useState(false)
  const [active, setActive] = useState(0)
  const found = isTyping ? findPeople(people, typed, taken) : []
  const highlighted = found[Math.min(active, found.length - 1)]
  // Who has typed the whole address needs no list, which would cover what stands below.
  const isShown = found.length > 1 || (found.length === 1 && typed.trim().toLowerCase() !== found[0]?.email.toLowerCase())
  const take = (person: Invitee) => {
    onTake(person)
    setTyping(false)
    setActive(0)
  }
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    const { key, nativeEvent } = event
    if (nativeEvent.isComposing) return
    if (!highlighted || event.metaKey || event.ctrlKey) return onKeyDown?.(event)
    // Who has typed the whole address goes on.
    if (key === 'Tab' && typed.trim().toLowerCase() === highlighted.email.toLowerCase()) return take(highlighted)
    if (key === 'Enter' || key === 'Tab') take(highlighted)
    else if (key === 'Escape') setTyping(false)
    else if (key === 'ArrowDown' || key === 'ArrowUp') setActive((active + (key === 'ArrowDown' ? 1 : found.length - 1)) % found.length)
    else return onKeyDown?.(event)
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <div className={styles.around}>
      <input
        {...input}
        type="text"
        role="combobox"
        aria-expanded={isShown}
        aria-controls={listId}
        aria-autocomplete="list"
        aria-activedescendant={highlighted && `${listId}-${highlighted.email}`}
        autoComplete="off"
        value={value}
        onChange={(event) => {
          setTyping(true)
          onChange(event.target.value)
        }}
        onKeyDown={press}
        onBlur={(event) => {
          setTyping(false)
          onBlur?.(event)
        }}
      />
      <div id={listId} role="listbox" aria-label="People" className={styles.found} hidden={!isShown}>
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
