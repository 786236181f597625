// How the parts of the panel do things together: one at a time, and everything is read again afterwards.
import type { AccountProvider } from '../../../../shared/records/calendar.ts'

export interface Settings {
  busy: boolean
  /** With the busy flag and without old notes. Whatever happens, everything is read again. */
  run(work: () => Promise<Told>): Promise<void>
  /** Small changes show at once and say nothing. */
  change(work: Promise<unknown>): Promise<void>
}
/** What to say when it is over. */
export type Told = { ok: string } | { error: string } | null

export const providerName = (provider: AccountProvider): string => (provider === 'google' ? 'Google' : 'Microsoft')
