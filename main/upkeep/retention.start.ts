import { runRetentionSweep } from '../db/retention.ts'
import { forgetOldNotes } from '../sync/oldNotes.ts'

export function sweepRetention(): void {
  runRetentionSweep()
  forgetOldNotes()
}
