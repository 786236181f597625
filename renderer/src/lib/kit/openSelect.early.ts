/** Escape closes the open list of a select and nothing else: the dialog or desk around it would take the key for itself. */
export function keepEscapeForSelects(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    // The choice that the keyboard is on is what hears it.
    const isInList = event.target instanceof Element && event.target.closest('select')?.matches(':open')
    if (event.key === 'Escape' && isInList) event.stopImmediatePropagation()
  }
  addEventListener('keydown', onKeyDown, true)
  return () => removeEventListener('keydown', onKeyDown, true)
}

/** A field that the choice has brought has the caret. The list, which closes only now, would take it back, and with it the next letters. */
export function keepFieldsThatChoicesBring(): () => void {
  const onChange = ({ target: select }: Event) => {
    if (!(select instanceof HTMLSelectElement)) return
    queueMicrotask(() => {
      const next = document.activeElement
      if (!(next instanceof HTMLInputElement || next instanceof HTMLTextAreaElement)) return
      const giveBack = () => next.focus()
      select.addEventListener('focus', giveBack, { once: true })
      // From then on it is the user who goes there.
      requestAnimationFrame(() => select.removeEventListener('focus', giveBack))
    })
  }
  addEventListener('change', onChange)
  return () => removeEventListener('change', onChange)
}
