// The vault in a narrow place beside something else: to find an entry and copy from it.
import { useEffect, useState } from 'react'
import type { VaultEntry } from '../../../shared/records/vault.ts'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { useVaultStore } from '../lib/stores/vault.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import styles from './CompactVaultPanel.module.css'
import { filterEntries, whoOrWhere } from './home/filterEntries.ts'
import { useEntryActions } from './useEntryActions.ts'

export function CompactVaultPanel() {
  const { meta, unlocked, entries } = useVaultStore()
  const [query, setQuery] = useState('')
  useEffect(() => {
    void useVaultStore
      .getState()
      .refreshMeta()
      .catch(() => {})
  }, [])
  if (!meta) return null
  if (!unlocked || !entries.length) {
    const [text, step] = !meta.exists
      ? ['No vault yet.', 'Set up']
      : unlocked
        ? ['Your vault is empty.', 'Add an entry']
        : ['OmbrixVault is locked.', 'Unlock']
    return (
      <div className={styles.closed}>
        <p>{text}</p>
        <Button onClick={() => void useViewStore.getState().goVault()}>{step}</Button>
      </div>
    )
  }
  return (
    <div className={styles.panel}>
      <input
        type="search"
        className="zv-field"
        aria-label="Search entries"
        placeholder="Search entries…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      <ul>
        {filterEntries(entries, query).map((entry) => (
          <Entry key={entry.id} entry={entry} />
        ))}
      </ul>
    </div>
  )
}

function Entry({ entry }: { entry: VaultEntry }) {
  const { note, copyUsername, copyPassword } = useEntryActions(entry)
  return (
    <li>
      <div>
        <b>{entry.title}</b>
        <span role="status">{note || whoOrWhere(entry)}</span>
      </div>
      {entry.username && <IconButton small icon="person" label="Copy username" onClick={copyUsername} />}
      <IconButton small icon="content_copy" label="Copy password (clears clipboard in 30s)" onClick={copyPassword} />
    </li>
  )
}
