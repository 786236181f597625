// Copies of sent messages for the user's own folder. Each waits in a file of its own until the mail server has it.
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

const underWay = new Set<string>()
async function file(config: MailConfig, path: string, message: Buffer): Promise<void> {
  if (underWay.has(path)) return
  underWay.add(path)
  try {
    await keepSent(config, message)
    rmSync(path, { force: true })
  } finally {
    underWay.delete(path)
  }
}

/**
 * What the recipients have must not be missing from the user's own folder. The message has gone: whoever waits for that waits for the
 * disk alone.
 */
export async function fileSentCopy(config: MailConfig, message: Buffer): Promise<void> {
  const folder = folderOf(config)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, `${Date.now()}-${randomUUID()}.eml`)
  await writeWhole(path, message)
  file(config, path, message).catch((error) =>
    console.warn(`[mail] the sent message is filed later: ${error instanceof Error ? error.message : error}`),
  )
}

/** The oldest first; one that fails keeps the others waiting. */
export async function fileWaitingCopies(config: MailConfig): Promise<void> {
  const folder = folderOf(config)
  if (!existsSync(folder)) return
  for (const name of readdirSync(folder).sort()) {
    if (!name.endsWith('.eml')) continue
    const path = join(folder, name)
    await file(config, path, readFileSync(path))
  }
}
