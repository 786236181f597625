// When the computer runs out of memory, Linux ends the process with the highest number first: a model is easier to lose than a document.
import { writeFileSync } from 'node:fs'

export function offerToEndFirst(): void {
  if (process.platform !== 'linux') return
  try {
    writeFileSync('/proc/self/oom_score_adj', '900')
  } catch {
    // Some containers forbid it; then the system chooses.
  }
}
