// A text box as high as its text. Text that arrives from elsewhere while somebody types leaves the caret where it was.
import {
  type ChangeEvent,
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { findChange } from '../../../../shared/liveDocuments/findChange.ts'
import { join } from '../../lib/kit/join.ts'
import { caretPoint } from '../../lib/services/textField.ts'
import { FieldSteps } from './fieldSteps.ts'
import styles from './GrowingText.module.css'

export interface GrowingTextProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange' | 'ref'> {
  ref?: RefObject<HTMLTextAreaElement | null>
  value: string
  onChange: (text: string, event: ChangeEvent<HTMLTextAreaElement>) => void
}

const MOST_COMPARED_LETTERS = 20
/** The caret stays behind the words that it stood behind: at the end of a text others may have written on from there. */
export function movedCaret(before: string, value: string, offset: number): number {
  if (value.startsWith(before.slice(0, offset))) return offset
  const behind = before.slice(offset)
  if (behind && value.endsWith(behind)) return value.length - behind.length
  const words = before.slice(Math.max(0, offset - MOST_COMPARED_LETTERS), offset)
  const place = value.indexOf(words, offset - words.length)
  if (place >= 0) return place + words.length
  return behind ? offset : value.length
}

/**
 * Pressed twice anywhere beside its words, the browser marks the last one, and what is typed next would replace it. Beside a line that others
 * follow it marks the break: the caret belongs before that, not into the next line.
 */
function keepWordBeside({ currentTarget: box, clientX, clientY }: MouseEvent<HTMLTextAreaElement>) {
  const { selectionStart, selectionEnd, value } = box
  if (selectionStart === selectionEnd) return
  const isBreak = value[selectionEnd - 1] === '\n'
  const end = isBreak ? selectionEnd - 1 : selectionEnd
  const { left, bottom } = caretPoint(box, end)
  if (isBreak || clientY > bottom || clientX > left) box.setSelectionRange(end, end)
}

/** As the browser does it, with the caret where the text differs. */
export function putStep(box: HTMLInputElement | HTMLTextAreaElement, text: string, inputType: string) {
  const { from, to, words } = findChange(box.value, text)
  box.setRangeText(words, from, to, 'end')
  box.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }))
}

export function GrowingText({ ref, value, onChange, onKeyDown, className, ...rest }: GrowingTextProps) {
  const own = useRef<HTMLTextAreaElement>(null)
  const field = ref ?? own
  const [steps] = useState(() => new FieldSteps())
  const last = useRef(value)
  useLayoutEffect(() => {
    const box = field.current
    if (!box || box.value === value) return
    const { selectionStart, selectionEnd, value: before } = box
    box.value = value
    last.current = value
    const isWriting = document.activeElement === box
    // Where nobody writes, another text has come.
    if (!isWriting) steps.forget()
    steps.takeIn()
    if (!isWriting) return
    box.setSelectionRange(movedCaret(before, value, selectionStart), movedCaret(before, value, selectionEnd))
  }, [field, value, steps])
  const change = (event: ChangeEvent<HTMLTextAreaElement>) => {
    const { nativeEvent, target } = event
    const { inputType } = nativeEvent as InputEvent
    if (!inputType?.startsWith('history')) steps.note(last.current, target.value)
    else if (nativeEvent.isTrusted) steps.forget()
    last.current = target.value
    onChange(target.value, event)
  }
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    onKeyDown?.(event)
    const intent = event.defaultPrevented ? null : steps.intentOf(event.nativeEvent)
    if (!intent) return
    event.preventDefault()
    const box = event.currentTarget
    const text = steps.travel(intent, box.value)
    if (text !== undefined) putStep(box, text, intent === 'undo' ? 'historyUndo' : 'historyRedo')
  }
  return (
    // Uncontrolled, so that a key shows before anything else has run.
    <textarea
      ref={field}
      rows={1}
      spellCheck
      onDoubleClick={keepWordBeside}
      {...rest}
      className={join(styles.text, className)}
      defaultValue={value}
      onChange={change}
      onKeyDown={press}
    />
  )
}
