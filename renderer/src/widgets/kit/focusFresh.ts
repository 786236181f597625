import type { Widget } from '../../../../shared/records/widget.ts'
import { isFocusFree } from '../../lib/primaryInput.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

/** A widget that was just made is written into at once; one that is found empty later leaves the focus where it is. */
export function focusFresh({ createdAt }: Pick<Widget, 'createdAt'>, field: HTMLElement | null) {
  if (Date.now() - createdAt < 5000 && (isFocusFree() || !isEditableTarget(document.activeElement))) field?.focus({ preventScroll: true })
}
