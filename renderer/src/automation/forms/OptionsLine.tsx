// The choices of a field, as one line. Stored when the line is left: half a word is no choice. Until then the words are kept apart.
import { useState } from 'react'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { messageOf } from '../lib/recordStore.ts'
import styles from './Form.module.css'
import { changeFields } from './formsStore.ts'
import { readOptions } from './readOptions.ts'

const UNTOUCHED = { isTyped: false, text: '' }

export function OptionsLine({ tableId, column }: { tableId: string; column: TableColumn }) {
  const [line, setLine] = useKeptWords(`options ${tableId} ${column.id}`, UNTOUCHED)
  const typed = line.isTyped ? line.text : null
  const [note, setNote] = useState<string | null>(null)
  const stored = (column.config.options ?? []).map(({ label }) => label).join(', ')

  const save = async () => {
    if (typed === null) return
    setLine(UNTOUCHED)
    if (typed === stored) return
    try {
      const rows = await useTableStore.getState().ensureRowsLoaded(tableId)
      const used = new Set(rows.flatMap(({ cells }) => cells[column.id] ?? []))
      let kept: string[] = []
      await changeFields(tableId, (columns) =>
        columns.map((one) => {
          if (one.id !== column.id) return one
          const next = readOptions(typed, one.config.options ?? [], used)
          kept = next.kept
          return { ...one, config: { ...one.config, options: next.options } }
        }),
      )
      setNote(kept.length ? `${kept.map((label) => `“${label}”`).join(', ')} stays, because there are answers that chose it.` : null)
    } catch (error) {
      setLine({ isTyped: true, text: typed })
      setNote(`The choices could not be saved: ${messageOf(error)}`)
    }
  }
  useUnmountFlush(`form options ${tableId} ${column.id}`, save)
  return (
    <>
      <input
        type="text"
        className={styles.options}
        aria-label={`Options of ${column.label}`}
        placeholder="Options, comma-separated"
        value={typed ?? stored}
        onChange={(event) => setLine({ isTyped: true, text: event.target.value })}
        onBlur={() => void save()}
        onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      />
      {note && <p role="status">{note}</p>}
    </>
  )
}
