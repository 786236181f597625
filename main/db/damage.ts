// Damage that is met while the workspace is open: a page of the file that the disk has spoiled in silence. It is noted beside the file,
// so that the next opening looks through all of it, and told, so that nobody goes on for weeks without a backup.
import { existsSync, rmSync } from 'node:fs'
import { writeFileWhole } from './userData.ts'

const noteOf = (file: string) => `${file}-damaged`
const listeners = new Set<() => void>()
const met = new Set<string>()

/** Each file is told once, after whoever met the damage is done. */
export function noteDamage(file: string): void {
  if (met.has(file)) return
  met.add(file)
  console.error(`[db] ${file} has damaged pages; the next opening looks through it`)
  try {
    writeFileWhole(noteOf(file), new Date().toISOString())
  } catch (error) {
    console.error('[db] the damage could not be noted:', error)
  }
  setImmediate(() => {
    for (const run of [...listeners]) run()
  })
}

export const damageWasMet = (file: string): boolean => met.has(file) || existsSync(noteOf(file))

/** The file was looked through, or another one has taken its place. */
export function forgetDamage(file: string): void {
  met.delete(file)
  rmSync(noteOf(file), { force: true })
}

export function onDamage(run: () => void): () => void {
  listeners.add(run)
  return () => void listeners.delete(run)
}
