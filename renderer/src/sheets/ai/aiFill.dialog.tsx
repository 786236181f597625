// A table from a description, in two steps: its columns first, then its rows. Each is looked at before it is written.
import { useEffect, useState } from 'react'
import { AiRouteNote } from '../../aiRuntime/index.ts'
import { AiProgress, AiPrompt, answered, useAiRequest } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import type { SheetDialog } from '../editor/parts.ts'
import { useSheetSession } from '../editor/session.ts'
import styles from './ai.module.css'
import { addColumns, addRows, changeTab, headingsOf } from './applyAi.ts'

const PLACEHOLDER = 'Describe the data. e.g. a project plan for a product launch, with tasks, owners, start and end dates, and status'
const MOST_SHOWN = 30
const AMOUNTS = [
  { value: 'auto', label: 'As many as needed' },
  { value: 'exact', label: 'Exact' },
] as const
const FIRST_COUNT = 10

export function AiFill({ onClose }: { onClose: () => void }) {
  const session = useSheetSession()
  const [tab] = useState(session.sheet.id)
  const [prompt, setPrompt, forgetPrompt] = useKeptWords(`rows ${tab}`, '')
  const [proposed, setProposed] = useState<readonly string[] | null>(null)
  const [headers, setHeaders] = useState<readonly string[] | null>(null)
  const [amount, setAmount] = useState<'auto' | 'exact'>('auto')
  const [count, setCount] = useState(String(FIRST_COUNT))
  const [rows, setRows] = useState<readonly string[][] | null>(null)
  const request = useAiRequest()
  const { busy, error, askedAt, refuse, stop } = request
  useEffect(() => stop, [stop])
  const existing = headingsOf(session.sheet).filter(Boolean)
  const canAsk = !busy && prompt.trim() !== ''

  const suggestColumns = async () => {
    if (!canAsk) return
    setProposed(null)
    const answer = await request.run(() => answered(api.sheet.aiColumns({ prompt: prompt.trim(), existing })))
    if (answer) setProposed(answer.columns)
  }
  const choose = (names: readonly string[]) => {
    const chosen = names.map((name) => name.trim()).filter(Boolean)
    const refusal = chosen.length ? changeTab(session, tab, (sheet) => addColumns(sheet, chosen)) : 'Add at least one column first.'
    refuse(refusal)
    if (refusal) return
    setHeaders(chosen)
    setRows(null)
  }
  const generate = async () => {
    if (!canAsk || !headers) return
    setRows(null)
    const rangeRows = amount === 'exact' ? Math.max(1, Math.floor(Number(count)) || 1) : 0
    const answer = await request.run(() =>
      answered(api.sheet.aiFill({ prompt: prompt.trim(), headers: [...headers], rangeRows, auto: amount === 'auto' })),
    )
    if (answer) setRows(answer.rows)
  }
  const insert = () => {
    if (!headers || !rows) return
    const refusal = changeTab(session, tab, (sheet) => addRows(sheet, headers, rows))
    if (refusal) return refuse(refusal)
    forgetPrompt()
    onClose()
  }
  const back = () => {
    setHeaders(null)
    setRows(null)
    refuse(null)
  }
  const named = proposed?.filter((name) => name.trim()).length ?? 0
  const put = (at: number, name: string) => setProposed((now) => now?.with(at, name) ?? null)

  return (
    <Dialog
      title={headers ? 'AI · Step 2 of 2 · Rows' : 'AI · Step 1 of 2 · Columns'}
      width={580}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="sheet-ai-fill"
      onClose={onClose}
      onEnter={!headers && proposed ? () => choose(proposed) : undefined}
      actions={
        headers ? (
          <>
            {rows && <small className={styles.note}>Previewed before it writes.</small>}
            <Button tone={rows ? 'normal' : 'primary'} icon="auto_awesome" disabled={!canAsk} onClick={() => void generate()}>
              {busy ? 'Generating…' : rows ? 'Regenerate' : 'Generate rows'}
            </Button>
            {rows && (
              <Button tone="primary" disabled={busy} onClick={insert}>
                {rows.length === 1 ? 'Insert 1 row' : `Insert ${rows.length} rows`}
              </Button>
            )}
          </>
        ) : (
          <>
            {existing.length > 0 && (
              <Button tone="plain" disabled={busy} onClick={() => choose(existing)}>
                Use existing columns
              </Button>
            )}
            <Button tone={proposed ? 'normal' : 'primary'} icon="auto_awesome" disabled={!canAsk} onClick={() => void suggestColumns()}>
              {busy ? 'Thinking…' : proposed ? 'Re-suggest' : 'Suggest columns'}
            </Button>
            {proposed && (
              <Button tone="primary" onClick={() => choose(proposed)}>
                {named === 1 ? 'Create 1 column' : `Create ${named} columns`}
              </Button>
            )}
          </>
        )
      }
    >
      <div className={styles.card}>
        <AiPrompt
          label="Description"
          placeholder={PLACEHOLDER}
          value={prompt}
          onChange={setPrompt}
          onAsk={() => void (headers ? generate() : suggestColumns())}
        />
        {headers && (
          <>
            <div className={styles.chips}>
              {headers.map((header, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two columns may have one name
                <span key={at}>{header}</span>
              ))}
              <Button tone="plain" small disabled={busy} onClick={back}>
                Edit columns
              </Button>
            </div>
            <div className={styles.amount}>
              <Segmented label="Rows" value={amount} onChange={setAmount} options={AMOUNTS} />
              {amount === 'exact' ? (
                <TextField type="number" min={1} aria-label="Number of rows" value={count} onChange={setCount} />
              ) : (
                <small>The AI decides how many rows the task needs.</small>
              )}
            </div>
          </>
        )}
        <AiProgress busy={busy} error={error} onStop={stop} />
        {!headers && proposed && (
          <div className={styles.names}>
            <p>Proposed columns — edit, add, or remove, then create them.</p>
            {proposed.map((name, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the place is what a name stands for
              <div key={at}>
                <span>{at + 1}</span>
                <TextField aria-label={`Column ${at + 1}`} value={name} onChange={(next) => put(at, next)} />
                <IconButton icon="close" label="Remove column" small onClick={() => setProposed(proposed.toSpliced(at, 1))} />
              </div>
            ))}
            <Button tone="plain" small icon="add" onClick={() => setProposed([...proposed, ''])}>
              Add column
            </Button>
          </div>
        )}
        {headers && rows && <Preview headers={headers} rows={rows} />}
        <AiRouteNote feature="office" since={askedAt} />
      </div>
    </Dialog>
  )
}

function Preview({ headers, rows }: { headers: readonly string[]; rows: readonly string[][] }) {
  return (
    <div className={styles.preview} data-testid="sheet-ai-rows">
      <table>
        <thead>
          <tr>
            {headers.map((header, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two columns may have one name
              <th key={at}>{header}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.slice(0, MOST_SHOWN).map((row, r) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows never move here
            <tr key={r}>
              {headers.map((_, c) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: nor do columns
                <td key={c}>{row[c]}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      {rows.length > MOST_SHOWN && (
        <p>
          The first {MOST_SHOWN} of {rows.length} rows.
        </p>
      )}
    </div>
  )
}

export const dialog: SheetDialog = { id: 'aiFill', Dialog: AiFill }
