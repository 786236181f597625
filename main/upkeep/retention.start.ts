import { runRetentionSweep } from '../db/retention.ts'

export function sweepRetention(): void {
  runRetentionSweep()
}
