// Stored files that are open in other programs: what is saved there belongs to the record, the search and the next computer.
import { stat } from 'node:fs/promises'
import { fileBlobs, getFile, noteNewBytes } from '../db/files.ts'
import { platform } from '../platform/contract.ts'
import { noteFileToSend } from '../sync/fileBytes.ts'

/** By their ids, with the time at which each was last written as far as is known. */
const opened = new Map<string, number>()
let followed = new Set<number>()

const timeOf = async (id: string) => {
  const file = getFile(id)
  const found = file && fileBlobs.exists(id, file.ext) ? await stat(file.storedPath).catch(() => null) : null
  return found && { time: found.mtimeMs, size: found.size }
}

/** Called whenever somebody comes back to a window: from the other program, as a rule. */
export async function takeInOutsideChanges(): Promise<void> {
  for (const [id, known] of opened) {
    const now = await timeOf(id)
    if (!now) opened.delete(id)
    else if (now.time !== known) {
      opened.set(id, now.time)
      await noteNewBytes(id, now.size, Math.round(now.time))
      noteFileToSend(id)
    }
  }
}

/** Before the other program gets it. */
export async function followOutside(id: string): Promise<void> {
  const now = await timeOf(id)
  if (now && !opened.has(id)) opened.set(id, now.time)
  const { windows } = platform()
  for (const window of windows.all()) {
    if (!followed.has(window.id)) window.on('focus', () => void takeInOutsideChanges())
  }
  followed = new Set(windows.all().map((window) => window.id))
}
