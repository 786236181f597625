// Where the account service is: anybody can run one.
import { useEffect, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { cloudRequest } from '../../lib/cloud/accountService.ts'
import { loadServiceAddress, takeServiceAddress } from '../../lib/cloud/endpoints.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note } from '../panel/pieces.tsx'
import styles from './Account.module.css'

function ServiceSettings() {
  const isSignedIn = useAccountStore((state) => state.sessionToken !== null)
  const [address, setAddress] = useState('')
  const [kept, setKept] = useState('')
  const [isFixed, setFixed] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [said, setSaid] = useState<string | null>(null)
  useEffect(() => {
    void loadServiceAddress().then((found) => {
      if (!found) return
      setAddress(found.address)
      setKept(found.address)
      setFixed(found.isFixed)
    })
  }, [])
  const save = async () => {
    const answer = await api.accountService
      .setAddress(address)
      .catch(() => ({ ok: false as const, error: 'The address could not be kept. Please try again.' }))
    setError(answer.ok ? null : answer.error)
    if (!answer.ok) return
    takeServiceAddress(answer.address)
    setAddress(answer.address)
    setKept(answer.address)
    if (!answer.address) return setSaid(null)
    setSaid('Looking whether a service answers there…')
    const { ok } = await cloudRequest('GET', '/health')
    setSaid(ok ? 'The service answers.' : 'Saved, but no account service answers there now. Check the address with whoever runs it.')
  }
  const why = isFixed
    ? 'It was set when OmbrixDesk was started.'
    : isSignedIn
      ? 'Sign out to use another service.'
      : 'Given by whoever runs the service for you, such as https://desk.example.org.'
  return (
    <Group title="Address of the service" testId="account-service">
      <form
        className={styles.address}
        onSubmit={(event) => {
          event.preventDefault()
          void save()
        }}
      >
        <TextField
          aria-label="Address of the service"
          value={address}
          onChange={setAddress}
          disabled={isFixed || isSignedIn}
          spellCheck={false}
          placeholder="https://"
          data-testid="service-address"
        />
        <Button type="submit" disabled={isFixed || isSignedIn || address.trim() === kept}>
          Save
        </Button>
      </form>
      {error ? <Note tone="bad">{error}</Note> : <Note>{said ?? why}</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'account', order: 40, component: ServiceSettings }
