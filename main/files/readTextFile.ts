// Text files that somebody sent may be as long as a disk. The core holds what it reads in memory, and answers nobody meanwhile.
import { open } from 'node:fs/promises'
import { decodeText } from '../../shared/decodeText.ts'

const MB = 1024 * 1024
export const MOST_TEXT_FILE = 64 * MB

/** The file's bytes. Fails with a sentence for one that is longer than `most`, also while it grows. */
export async function readWithin(path: string, most = MOST_TEXT_FILE): Promise<Buffer> {
  const file = await open(path, 'r')
  try {
    const state = await file.stat()
    if (!state.isFile()) throw new Error('It is not a file.')
    if (state.size > most) throw new Error(`It is larger than ${Math.round(most / MB)} MB.`)
    return await file.readFile()
  } finally {
    await file.close()
  }
}

export const readTextFile = async (path: string, most?: number): Promise<string> => decodeText(await readWithin(path, most))
