// Whom calls and meetings ask for the way from one computer to the other.
import { useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { TextArea } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { keepStunAddresses, PUBLIC_STUN, readStunAddresses, stunAddresses } from '../../lib/peers/servers.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note } from '../panel/pieces.tsx'
import styles from './Calls.module.css'

const textOf = (addresses: readonly string[]) => addresses.join('\n')

function CallSettings() {
  const [kept, setKept] = useState(() => textOf(stunAddresses()))
  /** Empty while nothing was changed. */
  const [typed, setTyped] = useKeptWords<readonly string[]>('call servers', [])
  const text = typed[0] ?? kept
  const [error, setError] = useState<string | null>(null)
  const keep = (wanted: string) => {
    const read = readStunAddresses(wanted)
    setError(read.ok ? null : read.error)
    if (!read.ok) return
    keepStunAddresses(read.addresses)
    setTyped([])
    setKept(textOf(read.addresses))
  }
  const isUsual = kept === textOf(PUBLIC_STUN)
  return (
    <Group
      title="Calls and meetings"
      testId="call-servers"
      text="Sound and pictures go from computer to computer. A STUN server tells each of them the address under which the other one finds it; it hears and sees nothing."
    >
      <form
        className={styles.servers}
        onSubmit={(event) => {
          event.preventDefault()
          keep(text)
        }}
      >
        <TextArea
          label="STUN servers, one a line"
          value={text}
          onChange={(next) => setTyped([next])}
          error={error}
          spellCheck={false}
          placeholder="stun:stun.example.org:3478"
          data-testid="stun-addresses"
        />
        <div>
          {!isUsual && <Button onClick={() => keep(textOf(PUBLIC_STUN))}>Use the usual ones</Button>}
          <Button type="submit" disabled={text.trim() === kept}>
            Save
          </Button>
        </div>
      </form>
      {!kept && <Note>Nobody is asked. People in your own network can be called, others only by way of your account service.</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'advanced', order: 62, component: CallSettings }
