// Small questions that many widget bodies ask.

/** The text field or editable text around a place. */
export const fieldAround = (target: Element) =>
  target.closest<HTMLElement>('input, textarea, select, [contenteditable=""], [contenteditable="true"], [contenteditable="plaintext-only"]')

/** Inside a text field or editable text, where a right-click keeps the platform's own menu. */
export const isEditableTarget = (target: EventTarget | null): boolean => target instanceof Element && fieldAround(target) !== null
/** A box that is ticked takes no text. */
export const isWritten = (target: EventTarget | null): boolean =>
  isEditableTarget(target) && !(target as Element).matches('input[type="checkbox"]')
const CHOICES = ['checkbox', 'radio', 'range', 'color', 'date', 'time'].map((type) => `input[type="${type}"]`).join()
/**
 * A list of choices, a slider or a day takes keys as well. But what was set there is taken back like what a button did, unless it is half
 * typed.
 */
export const hasWords = (target: EventTarget | null): boolean =>
  isWritten(target) && (!(target as Element).matches(`select, ${CHOICES}`) || !!(target as HTMLInputElement).validity?.badInput)

const OFFICE = ['doc', 'sheet', 'slides', 'map', 'design', 'draw'] as const
export type OfficeKind = (typeof OFFICE)[number]
export const docTypeOfKind = (kind: string): OfficeKind | null => OFFICE.find((type) => type === kind) ?? null
