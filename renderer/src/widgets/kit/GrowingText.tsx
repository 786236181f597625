// A text box as high as its text. Text that arrives from elsewhere while somebody types leaves the caret where it was.
import { type ChangeEvent, type ComponentProps, type RefObject, useLayoutEffect, useRef } from 'react'
import { join } from '../../lib/kit/join.ts'
import styles from './GrowingText.module.css'

export interface GrowingTextProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange' | 'ref'> {
  ref?: RefObject<HTMLTextAreaElement | null>
  value: string
  onChange: (text: string, event: ChangeEvent<HTMLTextAreaElement>) => void
}

export function GrowingText({ ref, value, onChange, className, ...rest }: GrowingTextProps) {
  const own = useRef<HTMLTextAreaElement>(null)
  const field = ref ?? own
  useLayoutEffect(() => {
    const box = field.current
    if (!box || box.value === value) return
    const { selectionStart, selectionEnd, value: before } = box
    box.value = value
    if (document.activeElement !== box) return
    const moved = (offset: number) => {
      // What stands behind the caret stays behind it.
      const behind = before.slice(offset)
      return value.startsWith(before.slice(0, offset)) ? offset : value.endsWith(behind) ? value.length - behind.length : offset
    }
    box.setSelectionRange(moved(selectionStart), moved(selectionEnd))
  }, [field, value])
  return (
    // Uncontrolled, so that a key shows before anything else has run.
    <textarea
      ref={field}
      rows={1}
      spellCheck
      {...rest}
      className={join(styles.text, className)}
      defaultValue={value}
      onChange={(event) => onChange(event.target.value, event)}
    />
  )
}
