// A formula from a description, for the cell that was active when it was asked for.
import { useEffect, useState } from 'react'
import type { SuggestedFormula } from '../../../../bridge/families/sheet.ts'
import { columnLetters, formatCellRef } from '../../../../shared/sheets/address.ts'
import { isFormulaSyntaxValid } from '../../../../shared/sheets/language/parse.ts'
import { AiRouteNote } from '../../aiRuntime/index.ts'
import { AiProgress, AiPrompt, answered, useAiRequest } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import type { SheetDialog } from '../editor/parts.ts'
import { useSheetSession } from '../editor/session.ts'
import styles from './ai.module.css'
import { headingsOf, putFormula, targetOf } from './applyAi.ts'
import { shownData } from './insights.ts'

const SAMPLE = 5

export function AiFormula({ onClose }: { onClose: () => void }) {
  const session = useSheetSession()
  const [target] = useState(() => targetOf(session))
  const [data] = useState(() => shownData(session))
  const [prompt, setPrompt, forgetPrompt] = useKeptWords(`formula ${session.sheet.id}`, '')
  const [proposal, setProposal] = useState<SuggestedFormula | null>(null)
  const request = useAiRequest()
  const { busy, error, askedAt, refuse, stop } = request
  useEffect(() => stop, [stop])
  const cell = formatCellRef(target.r, target.c)
  const headers = headingsOf(session.sheet).slice(0, data.columns.length)
  const canAsk = !busy && prompt.trim() !== ''

  const suggest = async () => {
    if (!canAsk) return
    setProposal(null)
    const sample = data.rows.slice(0, SAMPLE).map((row) => [...row])
    const answer = await request.run(async () => {
      const given = await answered(api.sheet.aiFormula({ prompt: prompt.trim(), headers, activeRef: cell, sample }))
      if (isFormulaSyntaxValid(given.formula)) return given
      throw new Error(`The AI proposed a formula this sheet can't run (${given.formula}). Try describing it differently.`)
    })
    if (answer) setProposal(answer)
  }
  const apply = () => {
    if (!proposal) return
    const refusal = putFormula(session, target, proposal)
    if (refusal) return refuse(refusal)
    forgetPrompt()
    onClose()
  }
  const add = (piece: string) => setPrompt((now) => (now && !now.endsWith(' ') ? `${now} ${piece}` : now + piece))
  const { columnsToAdd = [], tabsToAdd = [] } = proposal ?? {}

  return (
    <Dialog
      title="AI · Write a formula"
      width={520}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="sheet-ai-formula"
      onClose={onClose}
      actions={
        <>
          {proposal && <small className={styles.note}>Previewed before it writes.</small>}
          <Button tone={proposal ? 'normal' : 'primary'} icon="auto_awesome" disabled={!canAsk} onClick={() => void suggest()}>
            {busy ? 'Thinking…' : proposal ? 'Re-suggest' : 'Suggest formula'}
          </Button>
          {proposal && (
            <Button tone="primary" onClick={apply}>
              Apply
            </Button>
          )}
        </>
      }
    >
      <div className={styles.card}>
        <AiPrompt
          label="Calculation"
          placeholder={`Describe the calculation for ${cell}. e.g. "gross margin: revenue minus cost, divided by revenue, as a percent"`}
          value={prompt}
          onChange={setPrompt}
          onAsk={() => void suggest()}
        />
        <div className={styles.chips}>
          <button type="button" onClick={() => add(cell)}>
            {cell}
          </button>
          {headers.map((header, c) => {
            const letters = columnLetters(c)
            return (
              <button
                key={letters}
                type="button"
                data-tip={`Reference column ${letters}`}
                onClick={() => add(`${letters} (${header || letters})`)}
              >
                {header ? `${letters}: ${header}` : letters}
              </button>
            )
          })}
        </div>
        <AiProgress busy={busy} error={error} onStop={stop} />
        {proposal && (
          <section className={styles.proposal} data-testid="sheet-ai-proposal">
            <code>{proposal.formula}</code>
            {target.text && (
              <p>
                In {cell} it takes the place of “{target.text}”.
              </p>
            )}
            {proposal.explanation && <p>{proposal.explanation}</p>}
            {columnsToAdd.length + tabsToAdd.length > 0 && <h3>Applying will also create</h3>}
            {columnsToAdd.length > 0 && <p>Columns: {columnsToAdd.join(', ')}</p>}
            {tabsToAdd.map(({ name, purpose }) => (
              <p key={name}>
                Tab “{name}”{purpose && ` — ${purpose}`}
              </p>
            ))}
          </section>
        )}
        <AiRouteNote feature="office" since={askedAt} />
      </div>
    </Dialog>
  )
}

export const dialog: SheetDialog = { id: 'aiFormula', Dialog: AiFormula }
