// Copies of sent messages that the mail server could not take. Each waits in a file of its own until it can.
import { createHash, randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { userDataPath } from '../db/userData.ts'
import { writeWhole } from '../export/saveFile.ts'
import type { MailConfig } from './account.ts'
import { keepSent } from './imap.ts'
import { accountKeyOf } from './store.ts'

const folderOf = ({ user }: MailConfig): string =>
  userDataPath(join('sent-mail', createHash('sha256').update(accountKeyOf(user)).digest('hex').slice(0, 16)))

async function keepForLater(config: MailConfig, message: Buffer): Promise<void> {
  const folder = folderOf(config)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  await writeWhole(join(folder, `${Date.now()}-${randomUUID()}.eml`), message)
}

/** What the recipients have must not be missing from the user's own folder. */
export async function fileSentCopy(config: MailConfig, message: Buffer): Promise<void> {
  try {
    await keepSent(config, message)
  } catch (error) {
    console.warn(`[mail] the sent message is filed later: ${error instanceof Error ? error.message : error}`)
    await keepForLater(config, message)
  }
}

/** The oldest first; one that fails keeps the others waiting. */
export async function fileWaitingCopies(config: MailConfig): Promise<void> {
  const folder = folderOf(config)
  if (!existsSync(folder)) return
  for (const name of readdirSync(folder).sort()) {
    if (!name.endsWith('.eml')) continue
    await keepSent(config, readFileSync(join(folder, name)))
    rmSync(join(folder, name))
  }
}
