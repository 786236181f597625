// Fields that are typed: texts, numbers and dates.
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { dateCellText } from '../../../../shared/cells/cellDates.ts'
import { numberText } from '../../../../shared/cells/cellText.ts'
import { numberIn } from '../../../../shared/cellValues.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { join } from '../../lib/kit/join.ts'
import { asOneStep } from '../../lib/undo/undo.ts'
import { useKeptCaret } from '../kit/useKeptCaret.ts'
import { type EditorProps, usePendingText } from './fieldProps.ts'
import styles from './fields.module.css'

const look = (variant: 'cell' | 'widget', ...more: (string | false | undefined)[]) =>
  join(variant === 'widget' ? 'zv-field' : styles.bare, ...more)

/** Puts the caret behind the text that is there. */
function useFocus(isWanted: boolean | undefined) {
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it is first shown
  useEffect(() => {
    const own = field.current
    if (!isWanted || !own) return
    own.focus({ preventScroll: true })
    if (own.type !== 'date' && own.type !== 'datetime-local') own.setSelectionRange(own.value.length, own.value.length)
  }, [])
  return field
}

/** In a form Enter sends it, as the browser does by itself from a field that keeps the keyboard. */
const leaveByEnter = ({ key, nativeEvent, currentTarget }: KeyboardEvent<HTMLInputElement>) => {
  if (key === 'Enter' && !nativeEvent.isComposing && !currentTarget.form) currentTarget.blur()
}

/** Escape gives up what was typed; whoever surrounds the field may then leave it. */
const onEscape = (event: KeyboardEvent, reset: () => void) => event.key === 'Escape' && reset()

/** A field of one line would run the lines of an imported text together. */
export function ShortTextEditor(props: EditorProps<string>) {
  const field = useFocus(props.autoFocus)
  const [hasLines, setHasLines] = useState(false)
  // Lines that come in while somebody writes wait, or the keyboard would be lost.
  const isWrittenIn = field.current !== null && field.current === document.activeElement
  if (!hasLines && !isWrittenIn && props.value.includes('\n')) setHasLines(true)
  return hasLines ? <LongTextEditor {...props} /> : <LineEditor {...props} field={field} />
}

interface LineEditorProps extends EditorProps<string> {
  field: RefObject<HTMLInputElement | null>
}
function LineEditor({ def, value, variant, onCommit, typed, field }: LineEditorProps) {
  const { text, change, flush, reset } = usePendingText(value, onCommit, { typed, areWords: true })
  useKeptCaret(field, text)
  return (
    <input
      ref={field}
      className={look(variant)}
      aria-label={def.label}
      placeholder={def.config.placeholder || def.label}
      value={text}
      onChange={(event) => change(event.target.value)}
      onBlur={flush}
      onKeyDown={(event) => {
        onEscape(event, reset)
        leaveByEnter(event)
      }}
    />
  )
}

export function LongTextEditor({ def, value, variant, onCommit, autoFocus, typed }: EditorProps<string>) {
  const { text, change, flush, reset } = usePendingText(value, onCommit, { typed, areWords: true })
  const field = useFocus(autoFocus)
  useKeptCaret(field, text)
  return (
    <textarea
      ref={field}
      className={look(variant, variant === 'cell' && styles.long)}
      rows={variant === 'cell' ? 1 : 4}
      aria-label={def.label}
      placeholder={def.config.placeholder || def.label}
      value={text}
      onChange={(event) => change(event.target.value)}
      onBlur={flush}
      // Outside a table it may be a page of writing, and the key only leads out of it.
      onKeyDown={(event) => variant === 'cell' && onEscape(event, reset)}
    />
  )
}

const region = regionOf()

export function NumberEditor({ def, value, variant, onCommit, autoFocus, typed }: EditorProps<number | null>) {
  const commit = (text: string) => {
    const number = numberIn(text, def.config, region)
    // What is no number stays as it was typed, and is not stored.
    if ((number !== null || !text.trim()) && number !== value) onCommit(number)
  }
  const shown = value === null ? '' : numberText(value, def.config, region)
  const { text, change, flush, reset } = usePendingText(shown, commit, { typed })
  const field = useFocus(autoFocus)
  const { prefix, suffix } = def.config
  return (
    <span className={join(styles.number, variant === 'widget' && styles.roomy)}>
      {prefix && <span>{prefix}</span>}
      <input
        ref={field}
        className={look(variant)}
        inputMode="decimal"
        aria-label={def.label}
        aria-invalid={(text.trim() !== '' && numberIn(text, def.config, region) === null) || undefined}
        value={text}
        onChange={(event) => change(event.target.value)}
        onBlur={flush}
        onKeyDown={(event) => {
          onEscape(event, reset)
          if (variant === 'widget') leaveByEnter(event)
        }}
      />
      {suffix && <span>{suffix}</span>}
    </span>
  )
}

/** While "2026" is typed the field names the years 2, 20 and 202. */
const FIRST_YEAR = 1000

export function DateEditor({ def, value, variant, onCommit, autoFocus }: EditorProps<number | null>) {
  const withTime = def.config.withTime === true
  const shown = dateCellText(def, value)
  const { text, change } = usePendingText(shown, () => {})
  const field = useFocus(autoFocus)
  // Over a date each key makes another one: Undo leads back to the first, not to a day that nobody meant.
  const step = useRef(Symbol('date'))
  const commit = (time: number | null) => asOneStep(step.current, () => onCommit(time))
  const take = (input: HTMLInputElement) => {
    change(input.value)
    if (!input.value) {
      if (!input.validity.badInput && value !== null) commit(null)
      return
    }
    const time = withTime ? new Date(input.value).getTime() : input.valueAsNumber
    if (Number.isFinite(time) && new Date(time).getUTCFullYear() >= FIRST_YEAR && time !== value) commit(time)
  }
  return (
    <input
      ref={field}
      type={withTime ? 'datetime-local' : 'date'}
      className={look(variant, styles.date)}
      max={withTime ? '9999-12-31T23:59' : '9999-12-31'}
      aria-label={def.label}
      value={text}
      onFocus={() => {
        step.current = Symbol('date')
      }}
      // The second of two quick presses on a cell lands here, and would begin with whatever part lies under it.
      onMouseDown={(event) => event.detail === 2 && event.preventDefault()}
      onChange={(event) => take(event.currentTarget)}
      // Emptied part by part, the field has no text from the first part on, and tells of nothing when the last one goes.
      onKeyUp={(event) => take(event.currentTarget)}
      // An unfinished date is not kept, so a cell does not show it as if it were. Others still ask for it, as a form does.
      onBlur={({ currentTarget }) => {
        if (currentTarget.validity.badInput && variant === 'widget') return
        if (currentTarget.validity.badInput) currentTarget.value = shown
        change(shown)
      }}
    />
  )
}
