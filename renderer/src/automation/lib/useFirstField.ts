import { useEffect, useRef } from 'react'

/** What was just added is filled in next: the first field to write in has the keyboard. On the button that added it, each blank would add another. */
export function useFirstField(isNew: boolean) {
  const place = useRef<HTMLLIElement>(null)
  useEffect(() => {
    const added = isNew && place.current
    if (!added) return
    const written = added.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea')
    written?.select()
    ;(written ?? added.querySelector('select'))?.focus()
  }, [isNew])
  return place
}
