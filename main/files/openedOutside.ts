// Stored files that are open in other programs: what is saved there belongs to the record, the search and the next computer.
import { platform } from '../platform/contract.ts'
import { noteOpenedOutside, takeInOutsideChanges } from '../sync/fileVersions.ts'

let followed = new Set<number>()

/** Before the other program gets it. Whoever comes back to a window comes from there, as a rule. */
export async function followOutside(id: string): Promise<void> {
  await noteOpenedOutside(id)
  const { windows } = platform()
  for (const window of windows.all()) {
    if (!followed.has(window.id)) window.on('focus', () => void takeInOutsideChanges())
  }
  followed = new Set(windows.all().map((window) => window.id))
}
