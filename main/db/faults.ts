// What went wrong with the database file, in words for the user.
import { statfsSync } from 'node:fs'
import { userDataDir } from './userData.ts'

export function faultCode(error: unknown): string {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : ''
}

/** The file's content is broken; trying again will not help. */
export function isDamage(error: unknown): boolean {
  const code = faultCode(error)
  return code.startsWith('SQLITE_CORRUPT') || code === 'SQLITE_NOTADB'
}

const DISK_FULL = 'The disk is full, so this could not be saved. Free some space and try again.'
const SENTENCES: readonly [RegExp, string][] = [
  [/^(SQLITE_FULL|ENOSPC|EDQUOT)$/, DISK_FULL],
  [
    /^SQLITE_(BUSY|LOCKED)/,
    'The workspace is in use by another program, so this could not be done. Close the other program and try again.',
  ],
  [/^SQLITE_(READONLY|PERM|AUTH)/, 'The workspace file cannot be written to. Check the permissions of its folder.'],
  [/^SQLITE_CANTOPEN/, 'The workspace file cannot be opened. Check that its folder exists and may be written to.'],
  [/^SQLITE_IOERR/, 'The disk reported an error, so this could not be done. Check the disk and try again.'],
  [/^SQLITE_(CORRUPT|NOTADB)/, 'The workspace file is damaged. Restart the application to restore the newest good backup.'],
]

/** The fault as a whole sentence; null when it is no fault of the file or the disk. */
export function faultSentence(error: unknown): string | null {
  const code = faultCode(error)
  // The library calls it an error of the disk where there is no room for the file beside its log.
  if (code.startsWith('SQLITE_IOERR') && diskIsFull()) return DISK_FULL
  return SENTENCES.find(([pattern]) => pattern.test(code))?.[1] ?? null
}

/** The same for a file that goes where the user wants it. */
export function placeSentence(error: unknown): string | null {
  const code = faultCode(error)
  if (code === 'ENAMETOOLONG') return 'That name is too long for a file. Choose a shorter one and try again.'
  const isRefused = /^E[A-Z]+$/.test(code)
  return faultSentence(error) ?? (isRefused ? 'The file could not be saved there. Choose another folder or name and try again.' : null)
}

const LEAST_ROOM = 256 * 1024
function diskIsFull(): boolean {
  try {
    const { bavail, bsize } = statfsSync(userDataDir())
    return bavail * bsize < LEAST_ROOM
  } catch {
    return false
  }
}

/** The same error, with the sentence as its message where there is one. */
export function speak(error: unknown): unknown {
  const sentence = faultSentence(error)
  if (sentence && error instanceof Error) error.message = sentence
  return error
}
