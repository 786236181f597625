// The quick way to get a thought out of the head and into Focus, without leaving the screen.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { shortcutLabel } from '../../../../shared/commands.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { CaptureFilingPanel } from '../../capture/index.ts'
import { api } from '../../lib/api/index.ts'
import { typeOnBehind } from '../../lib/earlyKeys.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { type CaptureSource, useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { focusAt } from '../../lib/services/textField.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { usePeopleStore } from '../../lib/stores/people.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { recordMade } from '../../workItems/index.ts'
import styles from './CaptureConsole.module.css'

const EXAMPLES = [
  'Remind me to call Dana by Friday',
  'Decide on the colour of the front door',
  'Ask Sam whether the room is free on Tuesday',
  'Read the new contract before the end of the week',
  'The spare key is with the neighbours',
]
const EXAMPLE_TIME = 3500
const LONGEST_TITLE = 120

function deskOf(source: CaptureSource | null): { id: string; title: string } | null {
  const id = source?.deskId || openDeskId()
  const title = source?.deskTitle || useNodeStore.getState().nodes.find((node) => node.id === id)?.title || 'this desk'
  return id ? { id, title } : null
}

/** The item for words that are filed as they stand. */
export function draftAsTyped(text: string, notes: string) {
  const whole = text.trim()
  const isLong = whole.length > LONGEST_TITLE
  const parts = [isLong ? whole : '', notes.trim()].filter(Boolean)
  return {
    title: isLong ? `${whole.slice(0, LONGEST_TITLE - 3).replace(/[\uD800-\uDBFF]$/, '')}…` : whole,
    notes: parts.join('\n\n') || null,
  }
}

interface Words {
  text: string
  notes: string
}
const NOTHING: Words = { text: '', notes: '' }
const KEY = 'zv.capture.unfiled'
function readUnfiled(): Words[] {
  const kept = readStored(KEY)
  return (Array.isArray(kept) ? kept : [kept]).filter(isObject).map(({ text, notes }) => ({
    text: typeof text === 'string' ? text : '',
    notes: typeof notes === 'string' ? notes : '',
  }))
}

/** Words that were left unfiled, by a press beside the card, by Escape or with the window: the next empty opening has the first of them. */
let unfiled: readonly Words[] = readUnfiled()
/** Those that were there when another thought came along. */
let earlier: readonly Words[] = []
function keepUnfiled(words: Words): void {
  unfiled = words.text.trim() || words.notes.trim() ? [words, ...earlier] : earlier
  writeStored(KEY, unfiled)
}

function forgetFiled(text: string): void {
  earlier = earlier.filter((one) => one.text !== text)
  unfiled = unfiled.filter((one) => one.text !== text)
  writeStored(KEY, unfiled)
}

export default function CaptureConsole() {
  const { opening, initialText, initialNotes, source, close } = useCaptureConsoleStore()
  const [text, setText] = useState('')
  const [notes, setNotes] = useState('')
  const [review, setReview] = useState<string | null>(null)
  const [isCorrected, setIsCorrected] = useState(false)
  const [desk, setDesk] = useState(() => deskOf(source))
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const field = useRef<HTMLTextAreaElement>(null)
  const wantsWords = useRef(false)

  /** Whoever goes on writing goes on behind the last word. */
  const toLastWord = () => field.current && focusAt(field.current, null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening begins anew, also with the same words
  useEffect(() => {
    const given = initialText.trim()
    // One that comes while the last thought is being read or filed: the field is for the new one.
    const [left = NOTHING, ...others] = review === null && !busy ? unfiled : [NOTHING, ...unfiled]
    earlier = given ? unfiled.filter(({ text }) => text !== given) : others
    setText(given || left.text)
    setNotes(given ? initialNotes : initialNotes || left.notes)
    // Without a source they were typed, and the line that they came from is empty now.
    if (given && !source) keepUnfiled({ text: given, notes: initialNotes })
    setError('')
    setReview(given || null)
    setIsCorrected(false)
    setDesk(deskOf(source))
    wantsWords.current = !given
    const { attempted, load } = usePeopleStore.getState()
    if (!attempted) void load()
  }, [opening, initialText, initialNotes, source])
  // After the panel that the field may have to take the place of.
  useEffect(() => {
    if (!wantsWords.current || review !== null) return
    wantsWords.current = false
    toLastWord()
  })

  /** What the user writes is kept from the first letter on. Words that came from elsewhere are still there. */
  const write = (words: Words) => {
    setText(words.text)
    setNotes(words.notes)
    keepUnfiled(words)
    // What begins anew is another thought: in the empty field, or with a first letter written over all.
    if (words.text.trim().length < 2) setIsCorrected(false)
  }
  const next = () => text.trim() && setReview(text.trim())
  /** Filing took its time, and another thought is being written by now. */
  const isOver = () => useCaptureConsoleStore.getState().opening !== opening
  const fileAsTyped = async () => {
    setBusy(true)
    setError('')
    try {
      const { id, title } = await useWorkItemStore.getState().create({
        ...draftAsTyped(text, notes),
        parentId: desk?.id ?? null,
        intentClass: 'to_remember',
        dueAt: null,
        confidence: 1,
        approvalState: 'auto',
        sourceType: 'note',
        wiOrigin: 'human',
      })
      recordMade([id], { label: `Add “${title}”`, toastIcon: 'check_circle' })
      if (isOver()) return forgetFiled(text)
      keepUnfiled(NOTHING)
      close()
    } catch (fault) {
      setError((fault instanceof Error && fault.message) || 'Could not file that. Try again.')
    } finally {
      setBusy(false)
    }
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (!event.metaKey && !event.ctrlKey) next()
    else if (text.trim() && !busy) void typeOnBehind(fileAsTyped)
  }
  const onFiled = () => {
    if (isOver()) return forgetFiled(text)
    keepUnfiled(NOTHING)
    // At once: whoever was writing goes on writing.
    close()
  }
  const backToWords = () => {
    setReview(null)
    setIsCorrected(true)
    setNotes(unfiled.find((one) => one.text === text)?.notes ?? notes)
    requestAnimationFrame(toLastWord)
  }

  return (
    <ModalDialog onClose={close} label="Capture" z={300} className={styles.card} testId="capture-console">
      <div className={styles.head}>
        <h2>Capture</h2>
        {desk && <span className={styles.desk}>{desk.title}</span>}
        <Button
          small
          tone="plain"
          data-tip="Open Focus"
          onClick={() => {
            useViewStore.getState().goAttention()
            close()
          }}
        >
          Open Focus →
        </Button>
      </div>
      {review === null ? (
        <>
          <div className={styles.fields}>
            <label htmlFor="capture-title">WHAT NEEDS YOU?</label>
            <TitleField field={field} value={text} onChange={(typed) => write({ text: typed, notes })} onKeyDown={onKeyDown} />
            <label htmlFor="capture-notes">NOTES</label>
            <textarea
              id="capture-notes"
              className="zv-field"
              rows={2}
              value={notes}
              placeholder="Anything worth keeping with it — links, names, what you already know"
              onChange={({ target }) => write({ text, notes: target.value })}
              onKeyDown={onKeyDown}
            />
            {error && <p role="alert">{error}</p>}
          </div>
          <div className={styles.foot}>
            <Kbd>{shortcutLabel(['mod', 'enter'], api.platform)}</Kbd> file exactly as typed · <Kbd>esc</Kbd> close
            <Button tone="primary" disabled={busy || !text.trim()} onClick={next}>
              Continue <Kbd>↵</Kbd>
            </Button>
          </div>
        </>
      ) : (
        <CaptureFilingPanel
          text={review}
          notes={notes}
          deskCtx={desk}
          source={source}
          isCorrected={isCorrected}
          cancelLabel="← back to your words"
          onNotes={(own) => keepUnfiled({ text, notes: own })}
          onFiled={onFiled}
          onCancel={backToWords}
        />
      )}
    </ModalDialog>
  )
}

interface TitleFieldProps {
  field: React.RefObject<HTMLTextAreaElement | null>
  value: string
  onChange: (text: string) => void
  onKeyDown: (event: KeyboardEvent) => void
}

/** While it is empty and left alone, it steps through examples of what could stand in it. */
function TitleField({ field, value, onChange, onKeyDown }: TitleFieldProps) {
  const [example, setExample] = useState(0)
  const [hasFocus, setHasFocus] = useState(false)
  const isResting = value === '' && !hasFocus
  useEffect(() => {
    if (!isResting) return
    const timer = setInterval(() => setExample((at) => (at + 1) % EXAMPLES.length), EXAMPLE_TIME)
    return () => clearInterval(timer)
  }, [isResting])
  return (
    <textarea
      ref={field}
      id="capture-title"
      className={`zv-field ${styles.title}`}
      rows={2}
      value={value}
      placeholder={EXAMPLES[example]}
      onChange={({ target }) => onChange(target.value)}
      onFocus={() => setHasFocus(true)}
      onBlur={() => setHasFocus(false)}
      onKeyDown={onKeyDown}
    />
  )
}
