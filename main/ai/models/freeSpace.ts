import { statfs } from 'node:fs/promises'
import { userDataPath } from '../../db/userData.ts'

/** On the disk of the user's data; null when the system does not tell. */
export async function freeDiskBytes(): Promise<number | null> {
  try {
    const { bavail, bsize } = await statfs(userDataPath('.'))
    return bavail * bsize
  } catch {
    return null
  }
}
