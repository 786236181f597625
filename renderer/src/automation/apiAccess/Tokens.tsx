// The tokens: a new one once in full, then only their names, rights and last use.
import { type FormEvent, useState } from 'react'
import type { ApiToken } from '../../../../shared/localApi/access.ts'
import { formatNearDay, formatTime } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Card } from '../../lib/kit/Card.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { spent } from '../../lib/kit/sendLine.ts'
import styles from './ApiAccess.module.css'
import { CopyButton } from './CopyButton.tsx'
import type { ApiAccess, ShownSecret } from './useApiAccess.ts'

function Secret({ name, secret }: ShownSecret) {
  return (
    <div className={styles.secret}>
      <h3>
        <SymbolIcon name="key" size={16} />
        {name}
      </h3>
      <p>Copy this token now. It is shown once and cannot be retrieved later.</p>
      <div>
        <code>{secret}</code>
        <CopyButton key={secret} tone="primary" text={secret} what="Access token" />
      </div>
    </div>
  )
}

function lastUse(time: number | null): string {
  if (time === null) return 'never used'
  const day = formatNearDay(time)
  if (day === 'Today') return `used ${formatTime(time)}`
  return day === 'Yesterday' ? 'used yesterday' : `used ${day}`
}

function TokenRow({ token, onRevoke }: { token: ApiToken; onRevoke: () => void }) {
  const { name, scopes, lastUsedAt } = token
  return (
    <li>
      <SymbolIcon name="key" size={16} />
      <span className={styles.name} title={name}>
        {name}
      </span>
      {scopes.includes('write') ? <Chip tone="warn">read/write</Chip> : <Chip>read</Chip>}
      <small>{lastUse(lastUsedAt)}</small>
      <IconButton small icon="delete" label="Revoke token" data-tip="Revoke" onClick={onRevoke} />
    </li>
  )
}

function NewToken({ create, creating }: Pick<ApiAccess, 'create' | 'creating'>) {
  const [name, setName] = useKeptWords('new token', '')
  const [mayWrite, setMayWrite] = useState(false)
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (!(await create(name.trim(), mayWrite))) return
    setName(spent(name, ''))
    setMayWrite(false)
  }
  return (
    <form className={styles.newToken} onSubmit={submit}>
      <input
        className="zv-field"
        aria-label="Token name"
        placeholder="Token name"
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <Check label="Allow write" checked={mayWrite} onChange={setMayWrite} />
      {/* The core is quicker than the second half of a double click. */}
      <Button type="submit" disabled={creating} onClick={(event) => event.detail > 1 && event.preventDefault()}>
        {creating ? 'Creating…' : 'Create'}
      </Button>
    </form>
  )
}

export function Tokens({ tokens, shown, create, creating, revoke }: ApiAccess) {
  return (
    <section>
      <h2 className={styles.head}>Access tokens</h2>
      <Card className={styles.tokens}>
        {shown && <Secret {...shown} />}
        {tokens?.length === 0 && <p className={styles.none}>No tokens yet. Create one to call the API.</p>}
        {tokens && tokens.length > 0 && (
          <ul>
            {tokens.map((token) => (
              <TokenRow key={token.id} token={token} onRevoke={() => void revoke(token.id)} />
            ))}
          </ul>
        )}
        <NewToken create={create} creating={creating} />
      </Card>
    </section>
  )
}
