// Others may choose another view of a table on a shared desk. It waits for whoever writes in the table: it would take the field from them in
// the middle of a word, and what they type on would go nowhere.
import { type FocusEvent, useEffect, useRef, useState } from 'react'
import { isBorrowed } from '../../lib/kit/focusBack.ts'
import { forgetOlderChoice, isChosenHere } from './keepView.ts'

export const TYPED = 'input:not([type=checkbox]), textarea'

export function useCalmView(widgetId: string, layout: string | null) {
  const [isWriting, setWriting] = useState(false)
  const [shown, setShown] = useState(layout)
  const calm = isWriting && !isChosenHere(widgetId, layout) ? shown : layout
  if (calm !== shown) setShown(calm)
  useEffect(() => forgetOlderChoice(widgetId, layout), [widgetId, layout])
  const area = useRef<Element>(null)
  useEffect(() => {
    const { activeElement } = document
    // React does not hear of a field that goes with its row.
    if (calm !== layout && !area.current?.contains(activeElement) && !isBorrowed({ relatedTarget: activeElement })) setWriting(false)
  })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  /** From cell to cell the keyboard stays in the table. */
  const follow = ({ type, target, currentTarget }: FocusEvent) => {
    area.current = currentTarget
    clearTimeout(timer.current)
    if (type === 'blur') timer.current = setTimeout(() => document.hasFocus() && setWriting(false))
    else if (target.matches(TYPED)) setWriting(true)
  }
  return { layout: calm, follow }
}
