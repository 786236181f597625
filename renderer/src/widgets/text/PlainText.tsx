// Text that reads formatted and is edited as it is written: the shared part of stickies and notes.
import { type MouseEvent, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { isBorrowed } from '../../lib/kit/focusBack.ts'
import { join } from '../../lib/kit/join.ts'
import { MentionPickerList } from '../../lib/mentions/MentionPickerList.tsx'
import { useMentionAutocomplete } from '../../lib/mentions/useMentionAutocomplete.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { inputOf, isDrawnCopy } from '../../lib/pastePayload/clipboardForms.ts'
import { hasTextStructure, plainTextFrom } from '../../lib/pastePayload/plainText.ts'
import { caretPoint, focusAt, retype, typeInto, typeLines } from '../../lib/services/textField.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { focusFresh } from '../kit/focusFresh.ts'
import { GrowingText } from '../kit/GrowingText.tsx'
import { tellRefusal } from '../kit/pasted.ts'
import { afterEnter } from './noteText.ts'
import styles from './PlainText.module.css'

interface PlainTextProps {
  widget: Widget
  text: string
  onChange: (text: string) => void
  onLeave: () => unknown
  field: RefObject<HTMLTextAreaElement | null>
  /** In the open text box. */
  placeholder: string
  /** Where nothing is written yet. */
  empty: string
  className?: string
  /** The text as it reads. */
  children: ReactNode
}

/** False where Enter means a new line and nothing else. */
function goOnWithList(box: HTMLTextAreaElement): boolean {
  const { selectionStart: caret, selectionEnd, value } = box
  if (caret !== selectionEnd) return false
  const start = value.lastIndexOf('\n', caret - 1) + 1
  const next = afterEnter(value.slice(start, caret))
  if (!next) return false
  if ('insert' in next) typeInto(box, next.insert)
  else typeInto(box, '', [start, caret])
  return true
}

function dropSecondMark(box: HTMLTextAreaElement): boolean {
  const { selectionStart: caret, value } = box
  const line = value.slice(value.lastIndexOf('\n', caret - 1) + 1, caret)
  const [, , dash] = /^\s*([-*+•]) (\1)$/.exec(line) ?? []
  const [, second = dash] = /^\s*(?:[-*+•] )?\[ \] (\[ ?\]|[-*+•])$/.exec(line) ?? []
  if (second) typeInto(box, '', [caret - second.length, caret])
  // A ticked box takes the place of the empty one.
  const [, ticked] = /^\s*(?:[-*+•] )?\[ \] (\[[xX]\])$/.exec(line) ?? []
  if (ticked) typeInto(box, `${ticked} `, [caret - '[ ] [x]'.length, caret])
  return !!(second || ticked)
}

export function PlainText({ widget, text, onChange, onLeave, field, placeholder, empty, className, children }: PlainTextProps) {
  const { editable } = usePresentation()
  const isBlank = !text.trim()
  const [isOpen, setOpen] = useState(isBlank)
  /** Where the caret goes once the text box is there. */
  const caretAt = useRef<{ x: number; y: number } | 'end' | null>(null)
  const mentions = useMentionAutocomplete(
    () => field.current?.value ?? text,
    (next, caret) => {
      const box = field.current
      if (!box) return onChange(next)
      retype(box, next)
      box.setSelectionRange(caret, caret)
    },
  )

  useEffect(() => {
    // Text from elsewhere reads formatted, unless somebody is writing here.
    if (document.activeElement !== field.current) setOpen(isBlank)
  }, [isBlank, field])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it is put on the desk
  useEffect(() => {
    if (isBlank) focusFresh(widget, field.current)
  }, [])
  useLayoutEffect(() => {
    const at = caretAt.current
    const box = field.current
    caretAt.current = null
    if (isOpen && at && box) focusAt(box, at === 'end' ? null : at)
  }, [isOpen, field])

  const openAt = (place: { x: number; y: number } | 'end') => {
    caretAt.current = place
    setOpen(true)
  }
  const open = (event: MouseEvent) => {
    // Somebody who marks words wants to copy them.
    if (!editable || (event.target as Element).closest('button, a') || !getSelection()?.isCollapsed) return
    openAt({ x: event.clientX, y: event.clientY })
  }
  const look = () => {
    const box = field.current
    if (box) mentions.onInput(box.value, box.selectionStart === box.selectionEnd ? box.selectionStart : -1)
  }

  if (!isOpen || !editable) {
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the text by the button inside
      // biome-ignore lint/a11y/useKeyWithClickEvents: the same
      <div className={join(styles.reading, className)} onClick={open}>
        {isBlank ? <p className={styles.empty}>{empty}</p> : children}
        {editable && (
          <button type="button" className={styles.edit} data-opens-text onClick={() => openAt('end')}>
            Edit text
          </button>
        )}
      </div>
    )
  }
  return (
    <>
      <GrowingText
        ref={field}
        className={join(styles.writing, className)}
        value={text}
        placeholder={placeholder}
        aria-label={placeholder}
        onChange={(next) => {
          onChange(next)
          look()
        }}
        onKeyUp={look}
        onKeyDown={(event) => {
          if (mentions.onKeyDown(event)) return
          if (event.key === 'Escape') event.currentTarget.blur()
          // Whoever writes the dash or the box of the next point by hand finds it there already.
          if (event.key === ' ' && dropSecondMark(event.currentTarget)) event.preventDefault()
          if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing && goOnWithList(event.currentTarget))
            event.preventDefault()
        }}
        onPaste={(event) => {
          const pasted = inputOf(event.clipboardData)
          // Files of the system have other names than this, and type them here by themselves.
          const isPicture = pasted.pictures.some(({ name }) => name === 'image.png')
          if (!pasted.text && (isPicture || isDrawnCopy(pasted.own))) {
            event.preventDefault()
            tellRefusal('This text takes words, and a picture was copied. Paste it on the desk instead.')
            return
          }
          // Spreadsheets add a picture of their cells.
          if ((pasted.pictures.length && !(pasted.text && pasted.html)) || !hasTextStructure(pasted)) return
          event.preventDefault()
          const box = event.currentTarget
          void plainTextFrom(pasted).then(({ text, lossy }) => {
            if (!text && isDrawnCopy(pasted.own)) return tellRefusal('There are no words in what was copied. Paste it on the desk instead.')
            typeLines(box, text || pasted.text)
            if (lossy.length) showNotice({ text: lossy.join(' '), icon: 'info' }, 6000)
          })
        }}
        onBlur={(event) => {
          mentions.close()
          // Another window in front takes the focus as well: the text stays open then.
          if (document.activeElement !== field.current && !isBorrowed(event) && text.trim()) setOpen(false)
          void onLeave()
        }}
      />
      {mentions.open && field.current && (
        <MentionPickerList mentions={mentions} at={caretPoint(field.current, field.current.selectionStart)} />
      )}
    </>
  )
}
