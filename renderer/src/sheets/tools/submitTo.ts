import type { FormEvent } from 'react'

/** For the forms of dialogs: Enter in a field does what their button does. */
export const submitTo = (run: () => void) => (event: FormEvent) => {
  event.preventDefault()
  run()
}
