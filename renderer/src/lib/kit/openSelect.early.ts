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
