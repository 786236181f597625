// Gathers people from the organisation or by their address, says what they may do, and shares with them.
import { type ReactNode, useMemo, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField, type SelectOption } from '../../lib/kit/Field.tsx'
import { useKnownPeople } from './knownPeople.ts'
import styles from './people.module.css'
import {
  countPeople,
  findPeople,
  type LeftOut,
  NOBODY_LEFT_OUT,
  nameOfMember,
  type Permission,
  type PickedPerson,
  pickAddress,
  pickMember,
  takeAddresses,
} from './people.ts'

const PERMISSIONS: readonly SelectOption<Permission>[] = [
  { value: 'edit', label: 'Can edit' },
  { value: 'view', label: 'View only' },
]

/** Closing the list moves what stands below it: a press that is under way must reach what it was meant for. */
function afterThisPress(run: () => void): void {
  const end = () => {
    removeEventListener('pointerup', end, true)
    removeEventListener('keyup', end, true)
    // Behind the click.
    setTimeout(run)
  }
  addEventListener('pointerup', end, true)
  addEventListener('keyup', end, true)
}

export interface SharePeoplePickerProps {
  leftOut?: LeftOut
  permission: Permission
  onPermission: (permission: Permission) => void
  busy: boolean
  /** With `ok` the picked people leave the field. */
  onShare: (people: readonly PickedPerson[]) => Promise<{ ok: boolean }>
  /** Below the field. */
  footer?: ReactNode
  message?: string | null
}

export function SharePeoplePicker(props: SharePeoplePickerProps) {
  const { leftOut = NOBODY_LEFT_OUT, permission, onPermission, busy, onShare, footer, message } = props
  const { people, inTeam } = useKnownPeople()
  const [picked, setPicked] = useState<readonly PickedPerson[]>([])
  const [query, setQuery] = useState('')
  const [isOpen, setOpen] = useState(false)
  const picker = useRef<HTMLDivElement>(null)
  const { matches, address, isIn } = useMemo(() => findPeople(query, { people, picked, leftOut }), [query, people, picked, leftOut])

  // A whole address that was typed and not chosen is meant too.
  const known = matches.find(({ email }) => email && email.toLowerCase() === query.trim().toLowerCase())
  const typed = address ? pickAddress(address) : known && pickMember(known)

  const pick = (person: PickedPerson) => {
    setPicked([...picked, person])
    setQuery('')
  }
  const share = async () => {
    const all = typed ? [...picked, typed] : picked
    if (busy || !all.length || !(await onShare(all)).ok) return
    setPicked([])
    setQuery('')
  }
  const count = picked.length + (typed ? 1 : 0)
  const nobody = query.trim()
    ? isIn
      ? 'They have access already.'
      : 'No matches. Type a full email to invite someone.'
    : inTeam || people.length
      ? 'No one else to add.'
      : 'Type an email to invite someone.'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears that the focus has left all of it
    <div
      className={styles.picker}
      ref={picker}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (currentTarget.contains(relatedTarget)) return
        afterThisPress(() => !picker.current?.contains(document.activeElement) && setOpen(false))
      }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press beside the names goes to the field in it */}
      <div
        className={styles.field}
        onMouseDown={({ currentTarget }) => {
          setOpen(true)
          setTimeout(() => currentTarget.querySelector('input')?.focus())
        }}
      >
        {picked.map((person) => (
          <span key={person.accountId ?? person.email} className={styles.chip}>
            {person.name}
            <button
              type="button"
              aria-label={`Remove ${person.name}`}
              disabled={busy}
              onClick={() => setPicked(picked.filter((one) => one !== person))}
            >
              <SymbolIcon name="close" size={13} />
            </button>
          </span>
        ))}
        <input
          aria-label="People to share with"
          placeholder={inTeam || people.length ? 'Search people by name, @handle or email…' : 'Add someone by email…'}
          value={query}
          disabled={busy}
          data-testid="people-query"
          // biome-ignore lint/a11y/noAutofocus: its dialog opens for somebody to be named
          autoFocus
          onFocus={({ currentTarget, relatedTarget }) => {
            // Whoever has only opened the dialog may be here for what stands below.
            const dialog = currentTarget.closest('[role="dialog"]')
            if (!dialog || dialog.contains(relatedTarget)) setOpen(true)
          }}
          onChange={({ target }) => {
            const { addresses, rest } = takeAddresses(target.value)
            const fresh = addresses.filter((one) => !picked.some(({ email }) => email === one) && !leftOut.emails.has(one))
            if (fresh.length) setPicked([...picked, ...fresh.map(pickAddress)])
            setQuery(rest)
            setOpen(true)
          }}
          onKeyDown={(event) => {
            if (event.nativeEvent.isComposing) return
            const [first] = matches
            if (event.key === 'Enter' && query.trim()) {
              event.preventDefault()
              if (typed) pick(typed)
              else if (first) pick(pickMember(first))
            }
            if (event.key === 'Backspace' && !query) setPicked(picked.slice(0, -1))
            // The list is on top of its dialog.
            if (event.key !== 'Escape' || !isOpen || !(matches.length || address)) return
            event.stopPropagation()
            setOpen(false)
          }}
        />
      </div>
      {isOpen && (
        // The field keeps the focus while somebody is chosen.
        // biome-ignore lint/a11y/noStaticElementInteractions: only its buttons can be pressed
        <div className={styles.matches} onMouseDown={(event) => event.preventDefault()}>
          {matches.map((member) => (
            <button key={member.accountId} type="button" className={styles.match} onClick={() => pick(pickMember(member))}>
              <Avatar name={nameOfMember(member)} colour={colourOfPerson(member.handle)} small named={false} />
              <span>
                {nameOfMember(member)}
                <small>
                  @{member.handle} · {member.email || 'no email on file'}
                  {member.role === 'guest' && ' · guest'}
                </small>
              </span>
            </button>
          ))}
          {address && (
            <button type="button" className={styles.match} onClick={() => pick(pickAddress(address))}>
              <SymbolIcon name="mail" size={18} />
              <span>Invite {address}</span>
            </button>
          )}
          {!matches.length && !address && <p className={styles.nobody}>{nobody}</p>}
        </div>
      )}
      {footer}
      <div className={styles.act}>
        <SelectField
          aria-label="What the people you add can do"
          data-tip="What the people you add can do"
          value={permission}
          disabled={busy}
          onChange={onPermission}
          options={PERMISSIONS}
        />
        <Button tone="primary" disabled={busy || !count} aria-busy={busy} onClick={() => void share()} data-testid="people-share">
          {count ? `Share with ${countPeople(count)}` : 'Share'}
        </Button>
      </div>
      {message && (
        <p role="status" className={styles.message}>
          {message}
        </p>
      )}
    </div>
  )
}
