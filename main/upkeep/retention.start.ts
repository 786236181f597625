import { runRetentionSweep } from '../db/retention.ts'
import { forgetOldNotes } from '../sync/oldNotes.ts'

export function sweepRetention(): void {
  for (const { target, removed, kept } of runRetentionSweep())
    if (removed) console.info(`[retention] ${target}: released ${removed}, retained ${kept}`)
  forgetOldNotes()
}
