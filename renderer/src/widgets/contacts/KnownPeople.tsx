// People of other desks whose name begins like what is typed: they are put on this desk too, rather than written down once more.
import { useEffect, useState } from 'react'
import type { Contact } from '../../../../shared/records/contact.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { findWords } from '../../lib/page/FindField.tsx'
import styles from './contacts.module.css'

const MOST_SHOWN = 4

interface Props {
  typed: string
  /** Those who are on the desk already. */
  here: readonly Contact[]
  disabled: boolean
  onPick(contact: Contact): void
}
export function KnownPeople({ typed, here, disabled, onPick }: Props) {
  const [known, setKnown] = useState<readonly Contact[]>([])
  useEffect(() => {
    // Without them a new entry can still be made.
    api.contacts.list().then(setKnown, (error: unknown) => console.warn('[contacts] the known people could not be read:', error))
  }, [])
  const isSought = findWords(typed)
  const found = known
    .filter(({ id }) => !here.some((one) => one.id === id))
    .filter(({ name, email }) => isSought(`${name} ${email ?? ''}`))
    .slice(0, MOST_SHOWN)
  if (!found.length) return null
  return (
    <p className={styles.quiet}>
      From other desks:{' '}
      {found.map((contact) => (
        <Button key={contact.id} small disabled={disabled} onClick={() => onPick(contact)}>
          {contact.name}
        </Button>
      ))}
    </p>
  )
}
