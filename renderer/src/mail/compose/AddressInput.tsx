// A line of addresses. People whom the user knows, or who have written, are found while their name is typed.
import type { Invitee } from '../../../../shared/bookingText.ts'
import { useKnownPeople } from '../../lib/services/knownPeople.ts'
import { PeopleInput } from '../../lib/services/PeopleInput.tsx'
import { addressOf, splitAddresses } from './addresses.ts'

interface Props {
  id: string
  value: string
  placeholder?: string
  autoFocus?: boolean
  onChange(value: string): void
}
export function AddressInput({ value, onChange, ...input }: Props) {
  const people = useKnownPeople()
  // Of several the last one is being written.
  const [, before = '', typed = ''] = /^(.*[,;]\s*)?([^,;]*)$/s.exec(value) ?? []
  const take = ({ name, email }: Invitee) => {
    const isPlain = name === email || /[,;:<>@()"]/.test(name)
    onChange(`${before}${isPlain ? email : `${name} <${email}>`}, `)
  }
  return (
    <PeopleInput
      {...input}
      people={people}
      value={value}
      typed={typed}
      taken={splitAddresses(before).map(addressOf)}
      onChange={onChange}
      onTake={take}
    />
  )
}
