// A script that works on the open tab. It runs outside the window; its cells come back as one step.
import { useState } from 'react'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import type { SheetDialog } from '../editor/parts.ts'
import { type SheetSession, useSheetSession } from '../editor/session.ts'
import styles from './rules.module.css'

const STARTER = `// Rows and columns count from 0. Cells are texts, formulas included.
function main(sheet) {
  const filled = sheet.getColumn(0).filter((text) => text.trim() !== '')
  sheet.log('Filled cells in the first column:', filled.length)
  // sheet.setValue(0, 1, 'Written by a macro')
}
`

interface RunResult {
  error: string | null
  logs: readonly string[]
}

const CHANGED = 'The sheet changed while the macro ran. Run it again.'
const wordsOf = (error: unknown) => (error instanceof Error && error.message) || 'Macro failed'

export async function runMacro(session: SheetSession, code: string): Promise<RunResult> {
  const sent = session.sheet
  try {
    const answer = (await api.sheet.runMacro({ tab: sent, code })) as { tab?: unknown; logs?: unknown; error?: unknown } | null
    const logs = Array.isArray(answer?.logs) ? answer.logs.map(String) : []
    if (answer?.error) return { error: String(answer.error), logs }
    const [changed] = normalizeSheetBody({ version: 2, sheets: [answer?.tab] }).sheets
    const { body } = session.state
    // By then another tab may be open, and this one be typed into.
    const index = body.sheets.findIndex((sheet) => sheet.id === sent.id)
    const now = body.sheets[index]
    if (!changed || now?.rows !== sent.rows || now.columns !== sent.columns) return { error: CHANGED, logs }
    const next = withCells(now, changed)
    if (next !== now) session.changeBody({ ...body, sheets: body.sheets.with(index, next) })
    return { error: null, logs }
  } catch (error) {
    return { error: wordsOf(error), logs: [] }
  }
}

const isSame = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((text, index) => text === other[index])

/** Rows that say the same stay the same arrays, by which the results know what to compute again. */
function withCells(sheet: Sheet, { columns, rows }: Sheet): Sheet {
  const kept = rows.map((row, r) => {
    const before = sheet.rows[r]
    return before && isSame(before, row) ? before : row
  })
  const isUnchanged = kept.length === sheet.rows.length && kept.every((row, r) => row === sheet.rows[r]) && isSame(sheet.columns, columns)
  return isUnchanged ? sheet : { ...sheet, columns, rows: kept }
}

interface MacrosPanelProps {
  /** The tab, which keeps its own script. */
  tab: string
  onRun: (code: string) => Promise<RunResult>
  onClose: () => void
}

export function MacrosPanel({ tab, onRun, onClose }: MacrosPanelProps) {
  // A tab without one begins with the last that was written anywhere.
  const [last, keepAsLast] = useKeptWords('macro', STARTER)
  const [own, keep] = useKeptWords(`macro ${tab}`, '')
  const code = own || last
  const setCode = (next: string) => {
    keep(next)
    keepAsLast(next)
  }
  const [result, setResult] = useState<RunResult | null>(null)
  const [isRunning, setRunning] = useState(false)
  const run = async () => {
    setRunning(true)
    try {
      setResult(await onRun(code))
    } finally {
      setRunning(false)
    }
  }
  return (
    <OfficeDialog title="Macros" width={600} onClose={onClose}>
      <div className={styles.form}>
        <p>
          Automate this sheet with a script. Define <code>main(sheet)</code> and use{' '}
          <code>sheet.getValue / setValue / getColumn / setRange / addRow / addColumn / log</code>. It runs on this tab and applies with a
          single undo.
        </p>
        <textarea
          className={`zv-field ${styles.code}`}
          aria-label="Script"
          spellCheck={false}
          value={code}
          onChange={(event) => setCode(event.target.value)}
        />
        {result?.error && (
          <p role="alert" className={styles.error}>
            {result.error}
          </p>
        )}
        {result && !result.error && (
          <output className={styles.log}>{result.logs.length ? result.logs.join('\n') : 'Ran — no output logged.'}</output>
        )}
        <div className={styles.actions}>
          <Button onClick={onClose}>Close</Button>
          <Button tone="primary" disabled={isRunning} onClick={() => void run()}>
            {isRunning ? 'Running…' : 'Run macro'}
          </Button>
        </div>
      </div>
    </OfficeDialog>
  )
}

function Connected({ onClose }: { onClose: () => void }) {
  const session = useSheetSession()
  return <MacrosPanel tab={session.sheet.id} onRun={(code) => runMacro(session, code)} onClose={onClose} />
}
export const dialog: SheetDialog = { id: 'macros', Dialog: Connected }
