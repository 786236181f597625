// Who is invited: people are found while typing, and any address can be given.
import { type KeyboardEvent, useId, useState } from 'react'
import { type Invitee, parseInviteeToken } from '../../../../shared/bookingText.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import { Field } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { findPeople, useKnownPeople } from '../../lib/services/knownPeople.ts'
import styles from './BlockEditorDialog.module.css'

export function InviteeField({ invitees, onChange }: { invitees: readonly string[]; onChange: (invitees: string[]) => void }) {
  const [text, setText] = useState('')
  const [active, setActive] = useState(0)
  const listId = useId()
  const known = useKnownPeople()
  const typed = text.trim().toLowerCase()
  const found = findPeople(known, typed, invitees)
  const highlighted = found[Math.min(active, found.length - 1)]

  const add = (person: Invitee | null | undefined) => {
    if (person) onChange([...new Set([...invitees, person.email])])
    setText('')
    setActive(0)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const { key } = event
    if (key === 'Enter' || (key === 'Tab' && typed)) {
      event.preventDefault()
      event.stopPropagation()
      add(highlighted ?? parseInviteeToken(text, known))
    } else if (key === ',') {
      event.preventDefault()
      add(parseInviteeToken(text, known))
    } else if (key === 'Backspace' && !text && invitees.length) onChange(invitees.slice(0, -1))
    else if ((key === 'ArrowDown' || key === 'ArrowUp') && found.length) {
      event.preventDefault()
      setActive((active + (key === 'ArrowDown' ? 1 : found.length - 1)) % found.length)
    }
  }
  return (
    <Field label="Invite" className={styles.invitees}>
      {(ids) => (
        <>
          {invitees.length > 0 && (
            <div className={styles.people}>
              {invitees.map((email) => (
                <Chip key={email}>
                  {known.find((one) => one.email === email)?.name ?? email}
                  <IconButton
                    small
                    icon="close"
                    iconSize={12}
                    label={`Remove ${email}`}
                    onClick={() => onChange(invitees.filter((one) => one !== email))}
                  />
                </Chip>
              ))}
            </div>
          )}
          <input
            {...ids}
            type="text"
            className="zv-field"
            role="combobox"
            aria-expanded={found.length > 0}
            aria-controls={listId}
            aria-autocomplete="list"
            aria-activedescendant={highlighted && `${listId}-${highlighted.email}`}
            placeholder="Name or email address"
            autoComplete="off"
            value={text}
            onChange={(event) => setText(event.target.value)}
            onKeyDown={onKeyDown}
            onBlur={() => text.includes('@') && add(parseInviteeToken(text, known))}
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
                onClick={() => add(person)}
              >
                {person.name} <small>{person.email}</small>
              </div>
            ))}
          </div>
        </>
      )}
    </Field>
  )
}
