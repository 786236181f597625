// The deck that all TapBoards share. The window reads and writes its text; here it is only kept.
import { readFile } from 'node:fs/promises'
import { userDataPath, writeFileWhole } from '../db/userData.ts'

const path = () => userDataPath('tapboard-universal.json')

export const loadUniversalDeck = (): Promise<string | null> => readFile(path(), 'utf8').catch(() => null)
export const saveUniversalDeck = (text: string): void => writeFileWhole(path(), text)
