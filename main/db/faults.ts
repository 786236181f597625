// What went wrong with the database file, in words for the user.
import type { Database } from './sqliteFile.ts'

export function faultCode(error: unknown): string {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : ''
}

/** The file's content is broken; trying again will not help. */
export function isDamage(error: unknown): boolean {
  const code = faultCode(error)
  return code.startsWith('SQLITE_CORRUPT') || code === 'SQLITE_NOTADB'
}

const SENTENCES: readonly [RegExp, string][] = [
  [/^(SQLITE_FULL|ENOSPC|EDQUOT)$/, 'The disk is full, so this could not be saved. Free some space and try again.'],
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
  return SENTENCES.find(([pattern]) => pattern.test(code))?.[1] ?? null
}

/** The same error, with the sentence as its message where there is one. */
export function speak(error: unknown): unknown {
  const sentence = faultSentence(error)
  if (sentence && error instanceof Error) error.message = sentence
  return error
}

function speaking<Arguments extends unknown[], Result>(run: (...args: Arguments) => Result): (...args: Arguments) => Result {
  return (...args) => {
    try {
      return run(...args)
    } catch (error) {
      throw speak(error)
    }
  }
}

/** From here on, a write that the disk refuses throws a sentence instead of the library's code words. */
export function speakPlainly(db: Database): void {
  const { prepare, transaction, exec } = db
  db.prepare = ((text: string) => {
    const statement = prepare.call(db, text)
    // Plain reads stay as they are: they are the most frequent calls.
    if (!statement.readonly) {
      statement.run = speaking(statement.run.bind(statement))
      statement.get = speaking(statement.get.bind(statement))
    }
    return statement
  }) as typeof db.prepare
  db.exec = speaking((text: string) => exec.call(db, text))
  db.transaction = ((work: (...args: unknown[]) => unknown) => {
    const whole = transaction.call(db, work)
    return Object.assign(speaking(whole), {
      default: speaking(whole),
      deferred: speaking(whole.deferred),
      immediate: speaking(whole.immediate),
      exclusive: speaking(whole.exclusive),
    })
  }) as typeof db.transaction
}
