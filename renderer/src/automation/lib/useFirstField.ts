import { useEffect, useRef } from 'react'

/** What was just added is filled in next: its first field has the keyboard. On the button that added it, each blank would add another. */
export function useFirstField(isNew: boolean) {
  const place = useRef<HTMLLIElement>(null)
  useEffect(() => {
    const field = isNew && place.current?.querySelector<HTMLElement>('input, textarea, select')
    if (!field) return
    field.focus()
    if (!(field instanceof HTMLSelectElement)) (field as HTMLInputElement).select()
  }, [isNew])
  return place
}
