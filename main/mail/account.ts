// The connected mail account of each organisation: a small file with the password sealed by the system's secure storage.
import { createHash } from 'node:crypto'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { isObject, PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import type { MailAccount, MailAccountDraft } from '../../shared/records/mail.ts'
import { getActiveOrgId } from '../db/session.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { accountKeyOf } from './store.ts'

/** With the password: it never leaves the core. */
export type MailConfig = Required<MailAccountDraft>
interface StoredAccount extends Omit<MailConfig, 'password'> {
  passwordCipher: string
}

const NO_SEAL =
  'OS-level encryption is unavailable on this machine, so OmbrixDesk will not store your mail password in plaintext. Set a login keychain (macOS) or install libsecret (Linux) and try again.'
const DEFAULT_PORT = 993
const LEGACY_FILE = 'mail-account.json'

/** Ids of organisations come from a server: one that is no file name is known by its hash. */
const fileOf = (orgId: string): string => {
  const name = /^[\w-]+$/.test(orgId) ? orgId : createHash('sha256').update(orgId).digest('hex')
  return `mail-account-${name}.json`
}

/** Before accounts were kept for each organisation there was one file, which is the personal one now. */
function accountFile(orgId = getActiveOrgId()): string {
  const file = fileOf(orgId)
  if (orgId !== PERSONAL_ORG_ID || existsSync(userDataPath(file)) || !existsSync(userDataPath(LEGACY_FILE))) return file
  try {
    renameSync(userDataPath(LEGACY_FILE), userDataPath(file))
    return file
  } catch {
    return LEGACY_FILE
  }
}

function readAccount(orgId?: string): StoredAccount | null {
  try {
    const file = readJsonFile(accountFile(orgId))
    if (!isObject(file)) return null
    const text = (key: string) => (typeof file[key] === 'string' ? file[key].trim() : '')
    const [host, user, passwordCipher] = [text('host'), text('user'), text('passwordCipher')]
    if (!host || !user || !passwordCipher) return null
    const port = typeof file.port === 'number' ? file.port : DEFAULT_PORT
    const sending = { name: text('name'), sendingHost: text('sendingHost'), sendingPort: Number(file.sendingPort) || 0 }
    return { host, port, secure: file.secure !== false, user, email: text('email') || user, ...sending, passwordCipher }
  } catch (error) {
    console.error('[mailAccount] read failed:', error)
    return null
  }
}

/** What the window may know. */
export function getPublic(): MailAccount {
  const account = readAccount()
  if (!account) {
    const sender = { user: '', email: '', name: '', sendingHost: '', sendingPort: 0 }
    return { configured: false, host: '', port: DEFAULT_PORT, secure: true, ...sender }
  }
  const { passwordCipher: _, ...known } = account
  return { configured: true, ...known }
}

export function getAccountKey(): string | null {
  const account = readAccount()
  return account && accountKeyOf(account.user)
}

/** Tells one connected account from another. */
export const accountName = ({ host, user }: Pick<MailConfig, 'host' | 'user'>): string => `${host.toLowerCase()} ${accountKeyOf(user)}`

/** Without an id that of the active organisation. */
export async function getFull(orgId?: string): Promise<MailConfig | null> {
  const account = readAccount(orgId)
  const { secrets } = platform()
  if (!account || !(await secrets.available())) return null
  const { passwordCipher, ...known } = account
  try {
    return { ...known, password: await secrets.open(Buffer.from(passwordCipher, 'base64')) }
  } catch (error) {
    console.error('[mailAccount] decrypt failed:', error)
    return null
  }
}

/** Takes what came from the window for what it can be. */
export function readDraft(value: unknown): MailConfig {
  const given = isObject(value) ? value : {}
  const text = (key: string) => (typeof given[key] === 'string' ? given[key].trim() : '')
  return {
    host: text('host'),
    port: Number(given.port) || DEFAULT_PORT,
    secure: given.secure !== false,
    user: text('user'),
    email: text('email') || text('user'),
    name: text('name'),
    sendingHost: text('sendingHost'),
    sendingPort: Number(given.sendingPort) || 0,
    password: typeof given.password === 'string' ? given.password : '',
  }
}

export async function saveMailAccount(config: MailAccountDraft): Promise<void> {
  const { password, ...known } = readDraft(config)
  const { secrets } = platform()
  if (!(await secrets.available())) throw new Error(NO_SEAL)
  const passwordCipher = Buffer.from(await secrets.seal(password)).toString('base64')
  writeJsonFile(accountFile(), { ...known, passwordCipher, v: 1 })
}

export function clear(): void {
  try {
    rmSync(userDataPath(accountFile()), { force: true })
  } catch (error) {
    console.error('[mailAccount] clear failed:', error)
  }
}
