import { useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { EntryEditor } from './EntryEditor.tsx'
import { EntryRow } from './EntryRow.tsx'
import { filterEntries } from './filterEntries.ts'
import styles from './home.module.css'

export function EntryList() {
  const entries = useVaultStore((state) => state.entries)
  const [query, setQuery] = useState('')
  const [adding, setAdding] = useState(false)
  const shown = filterEntries(entries, query)
  const add = () => setAdding(true)
  return (
    <>
      <div className={styles.controls}>
        <input
          type="search"
          className="zv-field"
          aria-label="Search entries"
          placeholder="Search entries…"
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
        <Button tone={entries.length ? 'primary' : 'normal'} icon="add" onClick={add}>
          Add
        </Button>
      </div>
      {entries.length === 0 && (
        <EmptyState
          icon="key"
          title="No entries yet"
          className={styles.empty}
          action={
            <Button tone="primary" onClick={add}>
              Add an entry
            </Button>
          }
        >
          Your vault is empty. Add your first credential to start.
        </EmptyState>
      )}
      {entries.length > 0 && shown.length === 0 && <p className={styles.none}>No entry matches "{query.trim()}".</p>}
      {shown.length > 0 && (
        <ul className={styles.list}>
          {shown.map((entry) => (
            <EntryRow key={entry.id} entry={entry} />
          ))}
        </ul>
      )}
      {adding && <EntryEditor onClose={() => setAdding(false)} />}
    </>
  )
}
