// Writes a lookup formula from four answers.
import { useState } from 'react'
import { formatCellRef, formatRange, inRect, parseRange, sheetPrefix } from '../../../../shared/sheets/address.ts'
import { buildLookupFormula, type LookupRequest } from '../../../../shared/sheets/entry.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import type { SheetDialog } from '../editor/parts.ts'
import { type SheetSession, useSheetSession } from '../editor/session.ts'
import type { Cell } from '../grid/types.ts'
import { setCell } from '../tools/cells.ts'
import { sheetUsedRange } from '../tools/printModel.ts'
import { dataRegion } from '../tools/region.ts'
import styles from '../tools/rules.module.css'
import { submitTo } from '../tools/submitTo.ts'

interface LookupDialogProps {
  defaultKey: string
  defaultTable: string
  /** The address of the cell that the formula goes into. */
  target: string
  /** False when the table does not read. */
  onCreate: (request: LookupRequest) => boolean
  onClose: () => void
}

export function LookupDialog({ defaultKey, defaultTable, target, onCreate, onClose }: LookupDialogProps) {
  const [key, setKey] = useState(defaultKey)
  const [table, setTable] = useState(defaultTable)
  const [match, setMatch] = useState('1')
  const [back, setBack] = useState('2')
  const [notFound, setNotFound] = useState('')
  const [isUnread, setIsUnread] = useState(false)
  const create = () => setIsUnread(!onCreate({ key, table, matchColumn: Number(match) || 1, returnColumn: Number(back) || 2, notFound }))
  return (
    <OfficeDialog title="Lookup a value" width={460} onClose={onClose}>
      <form className={styles.form} onSubmit={submitTo(create)}>
        <p>
          Writes <code>=XLOOKUP(…)</code> into {target}. It looks the key up in the match column of the table and returns the matching
          return-column value, recomputing live.
        </p>
        <div className={styles.fields}>
          <TextField label="Look up this key" placeholder="e.g. A2 or 42" value={key} onChange={setKey} />
          <TextField
            label="In this table range"
            placeholder="e.g. A2:C50"
            value={table}
            onChange={(text) => {
              setTable(text)
              setIsUnread(false)
            }}
            error={isUnread ? 'Write a range, such as A2:C50 or Prices!A2:C50.' : null}
          />
          <TextField label="Match column (in table)" type="number" min={1} value={match} onChange={setMatch} />
          <TextField label="Return column (in table)" type="number" min={1} value={back} onChange={setBack} />
          <TextField
            className={styles.wide}
            label="If not found (optional)"
            placeholder="leave blank for an error"
            value={notFound}
            onChange={setNotFound}
          />
        </div>
        <div className={styles.actions}>
          <Button tone="primary" type="submit" disabled={!key.trim() || !table.trim()}>
            Insert lookup
          </Button>
        </div>
      </form>
    </OfficeDialog>
  )
}

/** How far down a table is looked for. */
const ROWS_LOOKED_AT = 200

/** A table that the formula doesn't stand in or beside, or it would read its own cell: on this tab, else on another. */
function tableElsewhere(session: SheetSession, target: Cell): string {
  const { sheet, cellText } = session
  const height = Math.min(sheet.rows.length, ROWS_LOOKED_AT)
  for (let c = 0; c < sheet.columns.length; c++) {
    const r = sheet.rows.slice(0, height).findIndex((row) => !!row[c])
    if (r < 0) continue
    const region = dataRegion(sheet, { r0: r, c0: c, r1: r, c1: c }, cellText)
    const isOwn = target.r >= region.r0 && target.r <= region.r1 + 1 && target.c >= region.c0 && target.c <= region.c1 + 1
    if (!isOwn && region.c1 > region.c0) return formatRange({ r1: region.r0, c1: region.c0, r2: region.r1, c2: region.c1 })
    c = Math.max(c, region.c1)
  }
  for (const other of session.state.body.sheets) {
    const used = other === sheet ? null : sheetUsedRange(other)
    if (used && used.c2 > used.c1) return sheetPrefix(other.name) + formatRange(used)
  }
  return ''
}

function Connected({ onClose, props }: { onClose: () => void; props: Readonly<Record<string, unknown>> }) {
  const session = useSheetSession()
  const [{ r, c }] = useState(session.state.active)
  const chosen = parseRange(String(props.range))
  // With the formula's own cell in it, the block is no table to look into.
  const isBlock = chosen && (chosen.r1 !== chosen.r2 || chosen.c1 !== chosen.c2) && !inRect(chosen, r, c)
  return (
    <LookupDialog
      defaultKey={c > 0 && session.sheet.rows[r]?.[c - 1] ? formatCellRef(r, c - 1) : ''}
      defaultTable={isBlock ? formatRange(chosen) : tableElsewhere(session, { r, c })}
      target={formatCellRef(r, c)}
      onCreate={(request) => {
        const formula = buildLookupFormula(request)
        if (!formula) return false
        session.change((sheet) => setCell(sheet, r, c, formula))
        onClose()
        return true
      }}
      onClose={onClose}
    />
  )
}
export const dialog: SheetDialog = { id: 'lookup', Dialog: Connected }
