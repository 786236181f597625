// The field that stands where a name was while somebody types another one. The name is stored while it is typed; Escape brings the one
// before back; where there was none, the first one stays if its place says so.
import { type ComponentProps, type KeyboardEvent, useRef, useState } from 'react'
import { useSavedText } from './savedText.ts'
import { isUndoAround } from './undo/untouched.ts'
import { isWritingOn } from './writingOn.ts'

/** All that is stored while one name is typed is one step to undo. Editors with steps of their own know it by this. */
export interface Naming {
  readonly run: string
}
let named = 0

type InputProps = Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'onBlur' | 'onKeyDown' | 'ref' | 'type'>
export interface NameFieldProps extends InputProps {
  start: string
  /** An empty name comes only at the end. */
  onSave?: ((name: string, naming: Naming) => unknown) | undefined
  /** It closes once: by Enter, by Escape (null) or by leaving it, when the keyboard has gone elsewhere. */
  onDone: (name: string | null, isByKey: boolean) => void
  /** What comes after the last dot says what the file is, and is rarely meant. */
  isOfFile?: boolean
  /** Escape leaves a first name standing: there is none to bring back. */
  keepsFirst?: boolean
}

export function NameField({ start, onSave, onDone, isOfFile = false, keepsFirst = false, ...rest }: NameFieldProps) {
  const isDone = useRef(false)
  // What is stored meanwhile comes back as the name, and must not replace what is being typed.
  const [first] = useState(start)
  const [naming] = useState<Naming>(() => ({ run: `naming ${++named}` }))
  const { text, type, flush, reset } = useSavedText(first, (name) => onSave?.(name.trim(), naming))
  const finish = (name: string | null, isByKey: boolean) => {
    if (isDone.current) return
    isDone.current = true
    if (name === null) reset()
    else void flush()
    onDone(name?.trim() ?? null, isByKey)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Right after something was made, Undo means that.
    if (isUndoAround(event.nativeEvent)) return
    event.stopPropagation()
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    // Whatever takes the keyboard next would get the same key.
    event.preventDefault()
    const isKept = event.key === 'Enter' || (keepsFirst && !first)
    finish(isKept ? event.currentTarget.value : null, true)
  }
  return (
    <input
      aria-label="Name"
      {...rest}
      ref={(field) => {
        if (!field || document.activeElement === field || isDone.current) return
        // Its name has time: whoever went on writing elsewhere before it was there would go on in here.
        if (isWritingOn()) return void queueMicrotask(() => finish(first, false))
        field.focus()
        const end = isOfFile ? first.lastIndexOf('.') : -1
        field.setSelectionRange(0, end > 0 ? end : first.length)
      }}
      type="text"
      value={text}
      onChange={(event) => type(event.target.value)}
      onKeyDown={onKeyDown}
      onBlur={(event) => finish(event.currentTarget.value, false)}
    />
  )
}
