// The tabs of the workbook, below the grid.
import { useState } from 'react'
import type { SheetBody } from '../../../../shared/sheets/body.ts'
import { rememberBeforeBar } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { NameField } from '../../lib/NameField.tsx'
import styles from './editor.module.css'

interface SheetTabStripProps {
  body: SheetBody
  readOnly: boolean
  onSwitch: (index: number) => void
  onAdd: () => void
  onRename: (index: number, name: string, run: string) => void
  onDelete: (index: number) => void
  /** A name was typed to its end: the keyboard goes back to the cells. */
  onDone: () => void
}

export function SheetTabStrip({ body, readOnly, onSwitch, onAdd, onRename, onDelete, onDone }: SheetTabStripProps) {
  const [renamed, setRenamed] = useState<string | null>(null)
  const rename = (id: string) => !readOnly && setRenamed(id)
  return (
    <div className={styles.tabs} data-testid="sheet-tabs">
      <div role="tablist" aria-label="Sheets" data-bar="" onFocus={rememberBeforeBar}>
        {body.sheets.map((sheet, index) => (
          <span key={sheet.id} className={join(styles.tab, index === body.activeSheet && styles.activeTab)}>
            {renamed === sheet.id ? (
              <NameField
                start={sheet.name}
                aria-label="Name of the sheet"
                onSave={(name, { run }) => onRename(index, name, run)}
                onDone={(_, isByKey) => {
                  setRenamed(null)
                  if (isByKey) onDone()
                }}
              />
            ) : (
              <button
                type="button"
                role="tab"
                aria-selected={index === body.activeSheet}
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => onSwitch(index)}
                onDoubleClick={() => rename(sheet.id)}
                onKeyDown={(event) => event.key === 'F2' && rename(sheet.id)}
              >
                {sheet.name}
              </button>
            )}
            {body.sheets.length > 1 && !readOnly && renamed !== sheet.id && (
              <button
                type="button"
                className={styles.closeTab}
                aria-label="Delete sheet"
                data-tip="Delete sheet"
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => onDelete(index)}
              >
                <SymbolIcon name="close" size={14} />
              </button>
            )}
          </span>
        ))}
      </div>
      {!readOnly && <IconButton icon="add" label="Add sheet" small onMouseDown={(event) => event.preventDefault()} onClick={onAdd} />}
    </div>
  )
}
