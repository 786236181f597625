// The deck that all TapBoards share. The window reads and writes its text; here it is only kept.
import { readFile } from 'node:fs/promises'
import { userDataPath, writeFileWhole } from '../db/userData.ts'

const path = () => userDataPath('tapboard-universal.json')

/** Null when there is none yet. One that cannot be read is an error, or the window would save an empty deck over it. */
export const loadUniversalDeck = (): Promise<string | null> =>
  readFile(path(), 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null
    throw error
  })
export const saveUniversalDeck = (text: string): void => writeFileWhole(path(), text)
