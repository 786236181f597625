// Whom the user knows by address: the people of the team, those of the chats, the contacts, then those who have written.
import { useEffect, useMemo, useState } from 'react'
import type { Invitee } from '../../../../shared/bookingText.ts'
import { looksLikeAddress } from '../../../../shared/mail/addresses.ts'
import { api } from '../api/index.ts'
import { usePeopleStore } from '../stores/people.ts'
import { usePeopleInTouch } from './invitedPeople.ts'
import { personName } from './personName.ts'

const LATEST_LETTERS = 500
const NO_REPLY = /^(no-?reply|do-?not-?reply|mailer-daemon|bounces?|notifications?)\b/i

async function readSenders(): Promise<Invitee[]> {
  const stored = await api.mail.listStored(LATEST_LETTERS)
  if (!stored.ok) return []
  return stored.items.flatMap(({ fromName, fromAddress: email }) =>
    email && !NO_REPLY.test(email) ? { name: fromName || email, email: email.toLowerCase() } : [],
  )
}

export function useKnownPeople(): Invitee[] {
  const people = usePeopleStore((state) => state.people)
  const inTouch = usePeopleInTouch()
  const [contacts, setContacts] = useState<Invitee[]>([])
  useEffect(() => {
    let wanted = true
    const readContacts = async () => (await api.contacts.list()).flatMap(({ name, email }) => (email ? { name, email } : []))
    void Promise.all([readContacts, readSenders].map((read) => read().catch(() => []))).then((lists) => wanted && setContacts(lists.flat()))
    return () => {
      wanted = false
    }
  }, [])
  return useMemo(() => {
    const persons = [...people, ...inTouch].flatMap((person) => (person.email ? { name: personName(person), email: person.email } : []))
    const all = [...persons, ...contacts]
    // The first of an address names it.
    return [...new Map(all.toReversed().map((one) => [one.email.toLowerCase(), one])).values()].reverse()
  }, [people, inTouch, contacts])
}

const MOST = 5
export function findPeople(known: readonly Invitee[], typed: string, taken: readonly string[]): Invitee[] {
  const words = typed.trim().toLowerCase()
  if (!words) return []
  // Written out it means itself: "info@a.com" must not become "info@a.com.au".
  if (looksLikeAddress(words)) return known.filter(({ email }) => email.toLowerCase() === words && !taken.includes(email))
  // A name that begins so is meant before one that only holds it.
  const rankOf = ({ name, email }: Invitee) => {
    const texts = [name, email].map((text) => text.toLowerCase())
    if (texts.some((text) => text.startsWith(words) || text.includes(` ${words}`))) return 0
    return texts.some((text) => text.includes(words)) ? 1 : 2
  }
  const found = known.flatMap((one) => (taken.includes(one.email) ? [] : { one, rank: rankOf(one) }))
  return found
    .filter(({ rank }) => rank < 2)
    .sort((a, b) => a.rank - b.rank)
    .slice(0, MOST)
    .map(({ one }) => one)
}
