import { useState } from 'react'
import type { VaultEntry, VaultSecret } from '../../../../shared/records/vault.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useEntryActions } from '../useEntryActions.ts'
import { EntryDetails } from './EntryDetails.tsx'
import { EntryEditor } from './EntryEditor.tsx'
import { whoOrWhere } from './filterEntries.ts'
import styles from './home.module.css'

export function EntryRow({ entry }: { entry: VaultEntry }) {
  const { note, secret, copyUsername, copyPassword, copyCode } = useEntryActions(entry)
  const [revealed, setRevealed] = useState<VaultSecret | null>(null)
  const [edited, setEdited] = useState<VaultSecret | null>(null)
  const remove = async () => {
    const sure = await askToConfirm({
      title: `Delete "${entry.title}"?`,
      body: 'OmbrixVault entries are gone for good once deleted. This cannot be undone.',
      confirmLabel: 'Delete forever',
      danger: true,
    })
    if (sure) await useVaultStore.getState().removeEntry(entry.id)
  }
  const endEditing = (changed?: VaultSecret) => {
    setEdited(null)
    if (changed && revealed) setRevealed(changed)
  }
  return (
    <li className={styles.entry} data-open={revealed !== null}>
      <div className={styles.line}>
        <SymbolIcon name="key" size={18} className={styles.key} />
        <div className={styles.words}>
          <b>{entry.title}</b>
          <span role="status" className={note ? styles.note : undefined}>
            {note || whoOrWhere(entry)}
          </span>
        </div>
        <div className={styles.tools}>
          {entry.username && <IconButton icon="person" label="Copy username" onClick={copyUsername} />}
          <IconButton icon="content_copy" label="Copy password (clears clipboard in 30s)" onClick={copyPassword} />
          <IconButton icon="pin" label="Copy current TOTP code" onClick={copyCode} />
          <IconButton
            icon={revealed ? 'visibility_off' : 'visibility'}
            label={revealed ? 'Hide' : 'Reveal'}
            onClick={async () => setRevealed(revealed ? null : await secret())}
          />
          <IconButton icon="edit" label="Edit" onClick={async () => setEdited(await secret())} />
          <IconButton icon="delete" label="Delete" onClick={remove} />
        </div>
      </div>
      {revealed && <EntryDetails entry={entry} secret={revealed} />}
      {edited && <EntryEditor edited={{ entry, secret: edited }} onClose={endEditing} />}
    </li>
  )
}
