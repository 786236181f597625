import type { Widget } from '../../../../shared/records/widget.ts'
import { isFocusFree } from '../../lib/primaryInput.ts'
import { isMadeHere } from '../../lib/stores/madeHere.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

/** A widget that was just made here is written into at once; one that comes from others, or is found empty later, leaves the focus where it is. */
export function focusFresh({ id, createdAt }: Pick<Widget, 'id' | 'createdAt'>, field: HTMLElement | null) {
  const isFresh = isMadeHere(id) && Date.now() - createdAt < 5000
  if (isFresh && (isFocusFree() || !isEditableTarget(document.activeElement))) field?.focus({ preventScroll: true })
}
