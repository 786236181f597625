import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { FieldSteps } from './fieldSteps.ts'
import { movedCaret, putStep } from './GrowingText.tsx'

type Box = HTMLInputElement | HTMLTextAreaElement

/**
 * For a field whose value React sets: words that others write in it meanwhile leave the caret where it was, or the next letters would go
 * astray, and Undo goes on taking back one's own.
 */
export function useKeptCaret(field: RefObject<Box | null>, value: string): void {
  const [steps] = useState(() => new FieldSteps())
  const last = useRef(value)
  const box = field.current
  const { selectionStart: start = null, selectionEnd: end = null, value: before = value } = box && document.activeElement === box ? box : {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caret as it was before this value
  useLayoutEffect(() => {
    last.current = value
    // Where nobody writes, another text has come.
    if (document.activeElement !== field.current) steps.forget()
    if (!box || start === null || end === null || before === value) return
    steps.takeIn()
    box.setSelectionRange(movedCaret(before, value, start), movedCaret(before, value, end))
  }, [value])
  useEffect(() => {
    const own = field.current
    if (!own) return
    const note = (event: Event) => {
      if (!(event as InputEvent).inputType?.startsWith('history')) steps.note(last.current, own.value)
      else if (event.isTrusted) steps.forget()
      last.current = own.value
    }
    const press = (event: Event) => {
      const intent = steps.intentOf(event as KeyboardEvent)
      if (!intent) return
      event.preventDefault()
      const text = steps.travel(intent, own.value)
      if (text !== undefined) putStep(own, text, intent === 'undo' ? 'historyUndo' : 'historyRedo')
    }
    own.addEventListener('input', note)
    own.addEventListener('keydown', press)
    return () => {
      own.removeEventListener('input', note)
      own.removeEventListener('keydown', press)
    }
  }, [field, steps])
}
