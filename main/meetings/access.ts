// Access that lasts as long as a meeting. It is kept here, so that a crash or a cut line leaves nobody editing for ever.
import { type AccessAfter, readAccess } from '../../shared/meetings/access.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'

const FILE = 'meeting-access.json'

export function accessToWithdraw(): AccessAfter[] {
  const stored = readJsonFile(FILE)
  return (Array.isArray(stored) ? stored : []).map(readAccess).filter((one) => one !== null)
}

export function rememberAccess(given: unknown): void {
  const access = readAccess(given)
  if (!access) throw new Error('That access could not be noted.')
  writeJsonFile(FILE, [...accessToWithdraw(), access])
}

/** Struck out once it has been taken back. */
export function forgetAccess(given: unknown): void {
  const done = JSON.stringify(readAccess(given))
  const left = accessToWithdraw()
  const at = left.findIndex((access) => JSON.stringify(access) === done)
  if (at >= 0) writeJsonFile(FILE, left.toSpliced(at, 1))
}
