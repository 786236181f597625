// The user's own work widgets, to be used again on any desk.
import { useCallback, useEffect, useState } from 'react'
import type { CustomWidgetRecord } from '../../../../shared/records/customWidget.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { run, takeFromLibrary } from './build.ts'
import styles from './custom.module.css'

export function LibraryDialog({ widget, onClose }: { widget: Widget; onClose: () => void }) {
  const [records, setRecords] = useState<readonly CustomWidgetRecord[] | null>(null)
  const [error, setError] = useState('')
  const load = useCallback(() => {
    api.customWidget.list().then(setRecords, () => setError('Your work widgets could not be read. Close this and try again.'))
  }, [])
  useEffect(load, [load])
  const remove = async ({ id, name }: CustomWidgetRecord) => {
    const body = 'Work widgets made from it stay on their desks.'
    if (!(await askToConfirm({ title: `Delete “${name}”?`, body, confirmLabel: 'Delete', danger: true }))) return
    await api.customWidget.delete(id).then(load, () => setError(`“${name}” could not be deleted.`))
  }
  const use = (record: CustomWidgetRecord) => {
    onClose()
    run(widget.id, () => takeFromLibrary(widget, record))
  }
  return (
    <Dialog title="My work widgets" width={520} onClose={onClose} corner={<IconButton icon="close" label="Close" onClick={onClose} />}>
      {error && <p role="alert">{error}</p>}
      {records?.length === 0 && <p>None yet. Build one, then choose “Save to my work widgets…” in its menu.</p>}
      {!!records?.length && (
        <ul className={styles.library}>
          {records.map((record) => (
            <li key={record.id}>
              <button type="button" onClick={() => use(record)}>
                <SymbolIcon name={record.icon} size={20} />
                <span>
                  <strong>{record.name}</strong>
                  <small>Changed {formatTimeAgo(record.updatedAt)}</small>
                </span>
              </button>
              <IconButton small icon="delete" label={`Delete ${record.name}`} onClick={() => void remove(record)} />
            </li>
          ))}
        </ul>
      )}
    </Dialog>
  )
}
