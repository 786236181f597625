// Guests hear of a meeting from the user alone. The calendar offers the letters; whoever books or moves one elsewhere says so here.
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'

/** `before` is null when it is new. */
type Tell = (before: TimeBlock | null, now: TimeBlock) => unknown

let tell: Tell | null = null
export function provideLettersToGuests(run: Tell): void {
  tell = run
}
export const offerLetterToGuests: Tell = (before, now) => tell?.(before, now)
