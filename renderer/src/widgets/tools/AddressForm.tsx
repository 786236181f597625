import { type FormEvent, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import styles from './tools.module.css'

interface Props {
  label: string
  placeholder: string
  address: string
  onLoad(address: string): void
}
export function AddressForm({ label, placeholder, address, onLoad }: Props) {
  const [typed, setTyped] = useState(address)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (typed.trim()) onLoad(typed.trim())
  }
  return (
    <form className={styles.form} onSubmit={submit}>
      <TextField label={label} placeholder={placeholder} value={typed} onChange={setTyped} autoFocus={address !== ''} />
      <Button small type="submit" disabled={!typed.trim()}>
        Load
      </Button>
    </form>
  )
}

/** What the title says of an address: the name of its file, else its site. */
export function addressTitle(address: string): string {
  if (!URL.canParse(address)) return address.slice(0, 60)
  const { pathname, hostname, protocol } = new URL(address)
  if (protocol === 'data:') return 'Picture'
  const name = pathname.split('/').filter(Boolean).at(-1)
  try {
    return name ? decodeURIComponent(name).slice(0, 60) : hostname.replace(/^www\./, '')
  } catch {
    return hostname
  }
}
