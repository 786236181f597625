// Names that formulas use in place of ranges.
import { useState } from 'react'
import { parseCellRef, parseRange, sheetPrefix } from '../../../../shared/sheets/address.ts'
import { FUNCTIONS } from '../../../../shared/sheets/functions/index.ts'
import { parseNamedReference } from '../../../../shared/sheets/language/parse.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import type { SheetDialog } from '../editor/parts.ts'
import { useSheet, useSheetSession } from '../editor/session.ts'
import { RuleList } from './RuleList.tsx'
import styles from './rules.module.css'
import { submitTo } from './submitTo.ts'

/** Why a formula could not use the name; null when it can. */
export function nameFault(name: string): string | null {
  if (!/^[\p{L}_][\p{L}\d_.]*$/u.test(name)) return 'Begin with a letter, and use only letters, digits, dots and underscores.'
  if (parseCellRef(name)) return `${name} is a cell. Choose another name.`
  // Other programs take "R" and "C" for a row and a column, and would call a file damaged that has such names.
  if (/^(?:true|false|c|r\d*(?:c\d*)?)$/i.test(name) || FUNCTIONS.has(name.toUpperCase()))
    return `${name} already means something in formulas.`
  return null
}

function NamedRangesDialog({ onClose, props }: { onClose: () => void; props: Readonly<Record<string, unknown>> }) {
  const session = useSheetSession()
  const names = useSheet(({ body }) => body.names)
  const [name, setName] = useState('')
  /** Without its sheet a range would be other cells on every sheet that uses the name. */
  const withSheet = (text: string) => (parseRange(text) ? sheetPrefix(session.sheet.name) + text : text)
  const [range, setRange] = useState(() => withSheet(String(props.range)))
  const [asked, setAsked] = useState(false)
  const trimmed = name.trim()
  const nameError = asked ? nameFault(trimmed) : null
  const rangeError = asked && !parseNamedReference(range) ? 'Write a cell or a range, such as A2:A50.' : null
  const put = (next: Record<string, string>) => session.changeBody({ ...session.state.body, names: next })
  const add = () => {
    setAsked(true)
    if (nameFault(trimmed) || !parseNamedReference(range)) return
    // Names are the same whatever their case.
    const others = Object.entries(names ?? {}).filter(([known]) => known.toLowerCase() !== trimmed.toLowerCase())
    put({ ...Object.fromEntries(others), [trimmed]: withSheet(range.trim()) })
    setName('')
    setAsked(false)
  }
  return (
    <OfficeDialog title="Named ranges" width={460} onClose={onClose}>
      <form className={styles.form} onSubmit={submitTo(add)}>
        {!session.readOnly && (
          <>
            <div className={styles.fields}>
              <TextField label="Name" placeholder="Prices" value={name} onChange={setName} error={nameError} />
              <TextField label="Range" placeholder="A2:A50" value={range} onChange={setRange} error={rangeError} />
            </div>
            <div className={styles.actions}>
              <Button tone="primary" type="submit">
                Add name
              </Button>
            </div>
          </>
        )}
        {!Object.keys(names ?? {}).length && <p className={styles.hint}>A name stands for its cells in every formula: =SUM(Prices).</p>}
        <RuleList
          noun="name"
          rules={Object.entries(names ?? {}).map(([known, text]) => ({ id: known, range: known, words: text }))}
          onRemove={
            session.readOnly
              ? undefined
              : (known) => put(Object.fromEntries(Object.entries(names ?? {}).filter(([other]) => other !== known)))
          }
        />
      </form>
    </OfficeDialog>
  )
}
export const dialog: SheetDialog = { id: 'namedRanges', Dialog: NamedRangesDialog }
