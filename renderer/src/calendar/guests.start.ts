import { provideLettersToGuests } from '../lib/services/meetingGuests.ts'

export function offerLettersToGuests(): void {
  provideLettersToGuests(async (before, now) => (await import('./booking/changedElsewhere.ts')).tellOfChangeElsewhere(before, now))
}
