// Whom the user knows by address: the people of the team, then the contacts.
import { useEffect, useMemo, useState } from 'react'
import type { Invitee } from '../../../../shared/bookingText.ts'
import { looksLikeAddress } from '../../../../shared/mail/addresses.ts'
import { api } from '../api/index.ts'
import { usePeopleStore } from '../stores/people.ts'
import { personName } from './personName.ts'

export function useKnownPeople(): Invitee[] {
  const people = usePeopleStore((state) => state.people)
  const [contacts, setContacts] = useState<Invitee[]>([])
  useEffect(() => {
    let wanted = true
    api.contacts.list().then(
      (list) => wanted && setContacts(list.flatMap(({ name, email }) => (email ? { name, email } : []))),
      () => {},
    )
    return () => {
      wanted = false
    }
  }, [])
  return useMemo(() => {
    const all = [...people.flatMap((person) => (person.email ? { name: personName(person), email: person.email } : [])), ...contacts]
    return [...new Map(all.map((one) => [one.email.toLowerCase(), one])).values()]
  }, [people, contacts])
}

const MOST = 5
export function findPeople(known: readonly Invitee[], typed: string, taken: readonly string[]): Invitee[] {
  const words = typed.trim().toLowerCase()
  if (!words) return []
  // Written out it means itself: "info@a.com" must not become "info@a.com.au".
  if (looksLikeAddress(words)) return known.filter(({ email }) => email.toLowerCase() === words && !taken.includes(email))
  const holds = (text: string) => text.toLowerCase().includes(words)
  return known.filter(({ name, email }) => !taken.includes(email) && (holds(name) || holds(email))).slice(0, MOST)
}
