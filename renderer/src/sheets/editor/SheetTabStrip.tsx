// The tabs of the workbook, below the grid.
import { useState } from 'react'
import type { SheetBody } from '../../../../shared/sheets/body.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './editor.module.css'

interface SheetTabStripProps {
  body: SheetBody
  readOnly: boolean
  onSwitch: (index: number) => void
  onAdd: () => void
  onRename: (index: number, name: string) => void
  onDelete: (index: number) => void
  /** A name was typed to its end: the keyboard goes back to the cells. */
  onDone: () => void
}

export function SheetTabStrip({ body, readOnly, onSwitch, onAdd, onRename, onDelete, onDone }: SheetTabStripProps) {
  const [renamed, setRenamed] = useState<{ index: number; text: string } | null>(null)
  const finish = (index: number, text: string) => {
    setRenamed(null)
    onRename(index, text.trim() || (body.sheets[index]?.name ?? ''))
  }
  const rename = (index: number) => !readOnly && setRenamed({ index, text: body.sheets[index]?.name ?? '' })
  return (
    <div className={styles.tabs} data-testid="sheet-tabs">
      <div role="tablist" aria-label="Sheets">
        {body.sheets.map((sheet, index) => (
          <span key={sheet.id} className={join(styles.tab, index === body.activeSheet && styles.activeTab)}>
            {renamed?.index === index ? (
              <input
                // biome-ignore lint/a11y/noAutofocus: the name was pressed twice to be typed
                autoFocus
                aria-label="Name of the sheet"
                value={renamed.text}
                onFocus={(event) => event.target.select()}
                onChange={(event) => setRenamed({ index, text: event.target.value })}
                onBlur={(event) => finish(index, event.target.value)}
                onKeyDown={(event) => {
                  event.stopPropagation()
                  if (event.nativeEvent.isComposing) return
                  if (event.key !== 'Enter' && event.key !== 'Escape') return
                  // The cells take the focus below, and the key would go on into the active one.
                  event.preventDefault()
                  // Leaving the field renames.
                  if (event.key === 'Escape') event.currentTarget.value = sheet.name
                  event.currentTarget.blur()
                  onDone()
                }}
              />
            ) : (
              <button
                type="button"
                role="tab"
                aria-selected={index === body.activeSheet}
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => onSwitch(index)}
                onDoubleClick={() => rename(index)}
                onKeyDown={(event) => event.key === 'F2' && rename(index)}
              >
                {sheet.name}
              </button>
            )}
            {body.sheets.length > 1 && !readOnly && (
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
