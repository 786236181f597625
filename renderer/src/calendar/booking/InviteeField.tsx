// Who is invited: people are found while typing, and any address can be given.
import { type KeyboardEvent, useState } from 'react'
import { parseInviteeToken } from '../../../../shared/bookingText.ts'
import { splitAddresses } from '../../../../shared/mail/addresses.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import { Field } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKnownPeople } from '../../lib/services/knownPeople.ts'
import { PeopleInput } from '../../lib/services/PeopleInput.tsx'
import styles from './BlockEditorDialog.module.css'

export function InviteeField({ invitees, onChange }: { invitees: readonly string[]; onChange: (invitees: string[]) => void }) {
  const [text, setText] = useState('')
  const known = useKnownPeople()

  const add = (...addresses: string[]) => {
    if (addresses.length) onChange([...new Set([...invitees, ...addresses])])
    setText('')
  }
  // A whole list may have been pasted.
  const addTyped = () => add(...splitAddresses(text).flatMap((one) => parseInviteeToken(one, known)?.email ?? []))
  const onKeyDown = (event: KeyboardEvent) => {
    const { key } = event
    if (key === 'Enter' || (key === 'Tab' && text.trim())) {
      event.preventDefault()
      event.stopPropagation()
      addTyped()
    } else if (key === ',') {
      event.preventDefault()
      addTyped()
    } else if (key === 'Backspace' && !text && invitees.length) onChange(invitees.slice(0, -1))
  }
  return (
    <Field label="Invite">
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
          <PeopleInput
            {...ids}
            // A name that is only typed invites nobody, and the form would close over it.
            ref={(field) => field?.setCustomValidity(text.trim() && `Press Enter to invite “${text.trim()}”, or clear the field.`)}
            className="zv-field"
            placeholder="Name or email address"
            people={known}
            value={text}
            typed={text}
            taken={invitees}
            onChange={setText}
            onTake={({ email }) => add(email)}
            onKeyDown={onKeyDown}
            onBlur={() => text.includes('@') && addTyped()}
          />
        </>
      )}
    </Field>
  )
}
