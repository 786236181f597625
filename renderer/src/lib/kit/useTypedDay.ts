// What a date field holds while somebody types in it.
import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { useUnmountFlush } from '../drafts.ts'

/** While a year is typed, the browser reports the years 2, 20 and 202 first. */
const isWhole = (text: string) => /^[1-9]\d{3}-/.test(text)

/**
 * A day chosen from the field's calendar counts at once. One that is typed counts with the last digit of its year, or when the field is left:
 * on the way to the 30th it is the 3rd, and a list that put it there would take the field away from whoever types.
 * `onChange` hears of a day that was taken away by an empty text, and answers with a promise when what is stored may be another day.
 */
export function useTypedDay(stored: string, onChange: (day: string) => unknown) {
  const [draft, setDraft] = useState(stored)
  const isTyped = useRef(false)
  const newest = useRef(stored)
  newest.current = stored
  useEffect(() => setDraft(stored), [stored])
  const take = (text: string) => {
    isTyped.current = false
    if (text === stored || (text && !isWhole(text))) return
    const answer = onChange(text)
    // It may have become the day that was there before.
    if (answer instanceof Promise) void answer.then(() => setDraft(newest.current))
  }
  useUnmountFlush(useId(), async () => {
    if (isTyped.current && draft) take(draft)
  })
  return {
    value: draft,
    onChange({ target: { value, validity }, nativeEvent }: ChangeEvent<HTMLInputElement>) {
      setDraft(value)
      const isLastDigit = isWhole(value) && draft.startsWith('0')
      const isGiven = (nativeEvent as InputEvent).inputType === 'insertReplacementText'
      // A day or month that is being typed anew: the date is neither gone nor another one yet.
      if (!validity.badInput && (!isTyped.current || isLastDigit || isGiven)) take(value)
    },
    onKeyDown({ key, currentTarget }: KeyboardEvent<HTMLInputElement>) {
      if (/^\d$/.test(key)) isTyped.current = true
      if (key === 'Enter' && !currentTarget.validity.badInput) take(currentTarget.value)
    },
    onBlur({ target }: FocusEvent<HTMLInputElement>) {
      if (!target.validity.badInput) take(target.value)
      // Half a date is not kept, so it must not stay in the field either.
      else target.value = stored
      if (target.value && !isWhole(target.value)) target.value = stored
      setDraft(target.value)
    },
  }
}
