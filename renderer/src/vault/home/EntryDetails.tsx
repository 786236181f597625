// Everything an entry holds, in clear, with a code that counts down.
import { type ReactNode, useEffect, useState } from 'react'
import type { VaultEntry, VaultSecret } from '../../../../shared/records/vault.ts'
import { oneTimeCode, secondsLeft } from '../oneTimeCode.ts'
import styles from './home.module.css'

const Line = ({ name, children }: { name: string; children: ReactNode }) => (
  <div>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
)

export function EntryDetails({ entry: { username, url }, secret }: { entry: VaultEntry; secret: VaultSecret }) {
  const { password, totp, notes } = secret
  return (
    <dl className={styles.details}>
      {username && <Line name="username">{username}</Line>}
      {password && (
        <Line name="password">
          <code>{password}</code>
        </Line>
      )}
      {totp && (
        <Line name="totp">
          <CurrentCode secret={totp} />
        </Line>
      )}
      {notes && <Line name="notes">{notes}</Line>}
      {url && <Line name="url">{url}</Line>}
    </dl>
  )
}

function CurrentCode({ secret }: { secret: string }) {
  const [current, setCurrent] = useState<{ code: string | null; left: number } | null>(null)
  useEffect(() => {
    let open = true
    const read = async () => {
      const now = Date.now()
      const code = await oneTimeCode(secret, now)
      if (open) setCurrent({ code, left: secondsLeft(now) })
    }
    void read()
    const timer = setInterval(read, 1000)
    return () => {
      open = false
      clearInterval(timer)
    }
  }, [secret])
  if (!current) return null
  const { code, left } = current
  if (!code) return 'Invalid TOTP secret'
  return (
    <span className={styles.code}>
      <code>
        {code.slice(0, 3)} {code.slice(3)}
      </code>
      <span className={styles.time}>
        <i style={{ transform: `scaleX(${left / 30})` }} />
      </span>
      <small>{left}s</small>
    </span>
  )
}
