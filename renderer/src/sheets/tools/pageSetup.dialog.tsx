// What of a tab goes onto paper.
import { parseRange } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import type { SheetDialog } from '../editor/parts.ts'
import { sheetOf, useSheet, useSheetSession } from '../editor/session.ts'
import styles from './pageSetup.module.css'

interface PageSetupRowProps {
  icon: string
  title: string
  hint: string
  value: string | undefined
  /** Stands there without a value. */
  empty: string
  setLabel: string
  onSet: () => void
  onClear: () => void
}

export const PageSetupRow = ({ icon, title, hint, value, empty, setLabel, onSet, onClear }: PageSetupRowProps) => (
  <section className={styles.setting} aria-label={title}>
    <SymbolIcon name={icon} size={18} />
    <div>
      <h3>{title}</h3>
      <p>{hint}</p>
      <div>
        <b>{value ?? empty}</b>
        <Button small onClick={onSet}>
          {setLabel}
        </Button>
        <Button small tone="plain" disabled={value === undefined} onClick={onClear}>
          Clear
        </Button>
      </div>
    </div>
  </section>
)

interface PageSetupDialogProps {
  printArea: string | undefined
  repeatRows: string | undefined
  showGridlines: boolean
  selectionA1: string
  selectionRowsA1: string
  onSetPrintArea: (range: string | undefined) => void
  onSetRepeatRows: (rows: string | undefined) => void
  onSetShowGridlines: (on: boolean) => void
  onClose: () => void
}

export function PageSetupDialog(props: PageSetupDialogProps) {
  const { printArea, repeatRows, showGridlines, selectionA1, selectionRowsA1, onSetPrintArea, onSetRepeatRows } = props
  return (
    <OfficeDialog title="Page setup" width={460} onClose={props.onClose}>
      <div className={styles.settings}>
        <PageSetupRow
          icon="crop_free"
          title="Print area"
          hint="The block that prints. Everything outside it is left off the page."
          value={printArea}
          empty="Whole sheet"
          setLabel={`Use selection (${selectionA1})`}
          onSet={() => onSetPrintArea(selectionA1)}
          onClear={() => onSetPrintArea(undefined)}
        />
        <PageSetupRow
          icon="table_rows"
          title="Rows to repeat"
          hint="Printed at the top of every page, page one included, and not printed again in place."
          value={repeatRows}
          empty="None"
          setLabel={`Use selection (${selectionRowsA1})`}
          onSet={() => onSetRepeatRows(selectionRowsA1)}
          onClear={() => onSetRepeatRows(undefined)}
        />
        <Check label="Print the gridlines" checked={showGridlines} onChange={props.onSetShowGridlines} />
        <p className={styles.note}>
          A placed work widget prints as a named box rather than live content, and a chart that has not been drawn prints as a placeholder —
          so nothing disappears from the page without saying so.
        </p>
      </div>
    </OfficeDialog>
  )
}

function Connected({ onClose, props }: { onClose: () => void; props: Readonly<Record<string, unknown>> }) {
  const session = useSheetSession()
  const { printArea, repeatRows, showGridlines } = useSheet(({ body }) => sheetOf(body))
  const range = String(props.range)
  const { r1 = 0, r2 = 0 } = parseRange(range) ?? {}
  const set = (field: 'printArea' | 'repeatRows', value: string | undefined) =>
    session.change((sheet): Sheet => {
      const { [field]: _, ...rest } = sheet
      return value === undefined ? rest : { ...rest, [field]: value }
    })
  return (
    <PageSetupDialog
      {...{ printArea, repeatRows }}
      showGridlines={showGridlines !== false}
      selectionA1={range}
      selectionRowsA1={`${r1 + 1}:${r2 + 1}`}
      onSetPrintArea={(value) => set('printArea', value)}
      onSetRepeatRows={(value) => set('repeatRows', value)}
      onSetShowGridlines={(on) => session.change((sheet) => ({ ...sheet, showGridlines: on }))}
      onClose={onClose}
    />
  )
}
export const dialog: SheetDialog = { id: 'pageSetup', Dialog: Connected }
