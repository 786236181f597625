// Backups of the workspace, and the workspace in a readable form.
import { useCallback, useEffect, useState } from 'react'
import type { BackupInfo } from '../../../../bridge/families/backup.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { flushPage } from '../../lib/link/flush.ts'
import { tell } from '../../lib/prompt/prompts.ts'
import { isKeptLocal, keepLocal } from '../../lib/services/keepLocal.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { plural, relativeAge } from '../panel/format.ts'
import { Buttons, Group, Note } from '../panel/pieces.tsx'
import styles from './Backup.module.css'
import { exported, imported, missingFiles, type Outcome } from './outcome.ts'

const bad = (text: string): Outcome => ({ tone: 'bad', text })

function snapshotsLine(info: BackupInfo | 'failed' | null): string {
  if (info === 'failed') return 'The snapshots could not be counted.'
  return info ? `${plural(info.count, 'snapshot')} · last ${relativeAge(info.lastBackupMs)}` : 'Checking…'
}

function BackupSettings() {
  const [info, setInfo] = useState<BackupInfo | 'failed' | null>(null)
  const [running, setRunning] = useState<'export' | 'restore' | 'exportJson' | 'importJson' | null>(null)
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  const readInfo = useCallback(() => void api.backup.info().then(setInfo, () => setInfo('failed')), [])
  useEffect(readInfo, [readInfo])

  async function run(name: NonNullable<typeof running>, work: () => Promise<Outcome | null>) {
    setRunning(name)
    setOutcome(null)
    try {
      setOutcome(await work())
    } catch (error) {
      const text = error instanceof Error && error.message ? error.message : 'That did not work. Nothing was changed.'
      setOutcome(bad(text))
    } finally {
      setRunning(null)
    }
  }
  const exportBackup = async () => {
    // What is typed and not yet saved belongs into the backup too.
    await flushPage()
    const answer = await api.backup.export()
    if (!answer.ok) return 'canceled' in answer ? null : bad(answer.error || 'Export failed.')
    readInfo()
    return answer.leftOut ? bad(`Backup saved, but ${missingFiles(answer.leftOut)}.`) : ({ tone: 'good', text: 'Backup saved.' } as const)
  }
  const restore = async () => {
    // Saved into the data that is about to be replaced: the copy made before the restore then holds everything.
    await flushPage()
    const answer = await api.backup.restore()
    if (!answer.ok) return 'canceled' in answer ? null : bad(answer.error || 'Restore failed.')
    const { sessionToken, cachedEmail } = useAccountStore.getState()
    if ((sessionToken || cachedEmail) && !isKeptLocal()) {
      // The next pass would bring back everything that the backup was to undo.
      keepLocal(true)
      await tell({
        title: 'Restored. Syncing is switched off.',
        body: 'Your other devices would undo the restored work. When you want to sync again, switch off “Keep this device local” in Settings › Advanced.',
      })
    }
    setTimeout(() => location.reload(), 600)
    return { tone: 'good', text: 'Restored. Reloading…' } as const
  }
  const reveal = async () => {
    const { ok } = await api.backup.revealFolder().catch(() => ({ ok: false }))
    const place = info && info !== 'failed' ? info.dir : 'the application’s data folder'
    if (!ok) setOutcome(bad(`The folder could not be opened. It lies at ${place}.`))
  }
  const readable = (call: () => Promise<unknown>, tell: (reply: Record<string, unknown>) => Outcome) => async () => {
    const answer = await call()
    return isObject(answer) && answer.canceled !== true ? tell(answer) : null
  }
  const button = (name: NonNullable<typeof running>, icon: string, label: string, busy: string, work: () => Promise<Outcome | null>) => (
    <Button icon={icon} disabled={running !== null} data-testid={`data-${name}`} onClick={() => void run(name, work)}>
      {running === name ? busy : label}
    </Button>
  )
  return (
    <Group
      title="Backup & data"
      testId="backup"
      text="Everything you make is stored in one local database. Export a portable snapshot to keep it safe or move it to another machine. The app also keeps automatic snapshots and rotates the last seven."
    >
      <Buttons>
        {button('export', 'download', 'Export a backup', 'Exporting…', exportBackup)}
        {button('restore', 'restore', 'Restore from backup…', 'Restoring…', restore)}
      </Buttons>
      <Buttons>
        {button(
          'exportJson',
          'data_object',
          'Export my work (JSON)',
          'Exporting…',
          readable(() => api.workspaceExport.exportJson(), exported),
        )}
        {button(
          'importJson',
          'upload',
          'Import an export…',
          'Importing…',
          readable(() => api.workspaceExport.importJson(), imported),
        )}
      </Buttons>
      <div className={styles.info}>
        <span>{snapshotsLine(info)}</span>
        <Button small tone="plain" onClick={() => void reveal()}>
          Open backups folder
        </Button>
      </div>
      <p className={styles.footer}>
        An exported backup also holds the files you have stored here. Automatic snapshots hold the database alone: they bring back your
        desks, documents and tables, but no file that was deleted.
      </p>
      {outcome && <Note tone={outcome.tone}>{outcome.text}</Note>}
      <p className={styles.footer}>
        A backup restores this app. The JSON export is the one you can read and take elsewhere: it holds your desks, documents, tables,
        notes and knowledge in a documented format, never your vault, and it references file contents rather than embedding them. Importing
        only ever adds — it cannot overwrite what is already here. Restoring replaces all current data. Your current data is snapshotted
        first, so a restore is itself reversible. API keys are stored in your system keychain and are not included in a backup, so re-enter
        them after restoring on a new machine.
      </p>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'data', order: 10, component: BackupSettings }
