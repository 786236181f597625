// The form as people see it who fill it in.
import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { Form } from '../../../../shared/automation/forms.ts'
import { emptyFieldValue } from '../../../../shared/fieldTypes.ts'
import type { Cells, TableColumn } from '../../../../shared/records/table.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useTableStore } from '../../lib/stores/tables.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { FieldEditor, FieldOwnerContext } from '../../widgets/index.ts'
import styles from './Form.module.css'

const SAVED_MS = 2500

export interface Answers {
  cells: Cells
  /** Counts the answers that were sent: the fields of the next one are new ones. */
  round: number
}

interface FormPaperProps {
  form: Pick<Form, 'id' | 'title' | 'description' | 'tableId'>
  columns: readonly TableColumn[]
  answers: Answers
  onAnswers: (change: (before: Answers) => Answers) => void
}

/** What is typed but could not be read: sent as it is, the answer would lack it. */
const findUnread = (form: HTMLFormElement) => form.querySelector<HTMLInputElement>('input:invalid, [aria-invalid="true"]')

export function FormPaper({ form, columns, answers, onAnswers }: FormPaperProps) {
  const { id, title, description, tableId } = form
  const [state, setState] = useState<'idle' | 'saving' | 'saved'>('idle')
  const [error, setError] = useState<string | null>(null)
  const newest = useRef(answers)
  newest.current = answers
  useEffect(() => {
    if (state !== 'saved') return
    const timer = setTimeout(setState, SAVED_MS, 'idle')
    return () => clearTimeout(timer)
  }, [state])

  const paper = useRef<HTMLFormElement>(null)
  const firstField = () => paper.current?.querySelector<HTMLElement>('input, textarea, button') ?? null
  const hasSent = useRef(false)
  // Whoever copies a pile of answers goes on with the next one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new round begins anew
  useEffect(() => {
    const { activeElement } = document
    const isHere = activeElement === document.body || paper.current?.contains(activeElement)
    if (hasSent.current && isHere) firstField()?.focus()
    hasSent.current = false
  }, [answers.round])

  const answerOf = ({ id: columnId, type }: TableColumn, { cells }: Answers) =>
    columnId in cells ? cells[columnId] : emptyFieldValue(type)
  const answer = (columnId: string, value: unknown) => {
    const change = (before: Answers) =>
      before.round === answers.round ? { ...before, cells: { ...before.cells, [columnId]: value } } : before
    // Read before the next drawing when the last field is left by pressing "Submit".
    newest.current = change(newest.current)
    onAnswers(change)
  }
  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    if (state === 'saving') return
    const unread = findUnread(event.currentTarget)
    if (unread) {
      unread.focus()
      // Said of the response before.
      setState('idle')
      return setError(
        `“${unread.getAttribute('aria-label')}” is no ${unread.type.startsWith('date') ? 'date' : 'number'} yet. Nothing was sent.`,
      )
    }
    setState('saving')
    setError(null)
    try {
      await flushDrafts(`form ${id}`)
      // Many press Enter twice: the second one finds the next answer, which is empty.
      if (state === 'saved' && !Object.keys(newest.current.cells).length) return setState('saved')
      const cells = Object.fromEntries(columns.map((column) => [column.id, answerOf(column, newest.current)]))
      const { ensureTableLoaded, change } = useTableStore.getState()
      if (!(await ensureTableLoaded(tableId))) {
        setState('idle')
        return setError('Could not save your response. The form may no longer be connected to a table.')
      }
      const send = () => change(tableId, { create: [cells] })
      // The next answer is begun at once.
      await (isEditableTarget(firstField()) ? typeIntoNext(send) : send())
      hasSent.current = true
      onAnswers(({ round }) => ({ cells: {}, round: round + 1 }))
      setState('saved')
    } catch (fault) {
      console.error('[forms] a response could not be saved:', fault)
      setState('idle')
      setError('Could not save your response. Please try again.')
    }
  }
  return (
    <form ref={paper} noValidate className={styles.paper} aria-label={title || 'Untitled form'} onSubmit={(event) => void submit(event)}>
      <h2>{title || 'Untitled form'}</h2>
      {description && <p className={styles.about}>{description}</p>}
      <FieldOwnerContext value={`form ${id}`}>
        {columns.map((column) => (
          <div key={`${column.id} ${answers.round}`} className={styles.question}>
            <span>{column.label}</span>
            <FieldEditor def={column} variant="widget" value={answerOf(column, answers)} onCommit={(value) => answer(column.id, value)} />
          </div>
        ))}
      </FieldOwnerContext>
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      <div className={styles.send}>
        <Button type="submit" tone="primary" disabled={state === 'saving'}>
          {state === 'saving' ? 'Saving…' : 'Submit'}
        </Button>
        {state === 'saved' && (
          <span role="status" className={styles.saved}>
            <SymbolIcon name="check" size={16} /> Response saved
          </span>
        )}
      </div>
    </form>
  )
}
