// Who is using the workspace: the account session, the active organisation and the people directory.

import { isObject, PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import type { AccountState, DirectoryPerson } from '../../shared/records/people.ts'
import { platform } from '../platform/contract.ts'
import { onDatabaseClose } from './database.ts'
import { sql, sqlValue } from './statements.ts'
import { readJsonFile, writeJsonFile } from './userData.ts'

export { PERSONAL_ORG_ID }

// ── the active organisation ──────────────────────────────────────────────────
const ORG_KEY = 'active_org_id'
let activeOrg: string | null = null
onDatabaseClose(() => {
  activeOrg = null
})

/** Rows are written under it, and listings are limited to it. */
export function getActiveOrgId(): string {
  activeOrg ??= getMeta(ORG_KEY) || PERSONAL_ORG_ID
  return activeOrg
}

export function setActiveOrgId(id: string | null): void {
  const org = id || PERSONAL_ORG_ID
  setMeta(ORG_KEY, org)
  activeOrg = org
}

/** Small values that belong to this database: cursors, markers, the active organisation. */
export function getMeta(key: string): string | null {
  return sqlValue<[string], string>('SELECT value FROM sync_meta WHERE key = ?').get(key) ?? null
}

export function setMeta(key: string, value: string): void {
  sql('INSERT INTO sync_meta (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value').run(key, value)
}

// ── the account session ──────────────────────────────────────────────────────
const SESSION_FILE = 'account-session.json'
interface StoredSession {
  encryptedToken: string | null
  skippedAt: number | null
  cachedEmail: string | null
}
let stored: StoredSession | null = null
let uiVisible = false
let countedAnonymous = false

function session(): StoredSession {
  if (stored) return stored
  const file = readJsonFile(SESSION_FILE)
  const read = isObject(file) ? file : {}
  stored = {
    encryptedToken: typeof read.encryptedToken === 'string' ? read.encryptedToken : null,
    skippedAt: typeof read.skippedAt === 'number' ? read.skippedAt : null,
    cachedEmail: typeof read.cachedEmail === 'string' ? read.cachedEmail : null,
  }
  return stored
}

function changeSession(change: Partial<StoredSession>): void {
  const next = { ...session(), ...change }
  writeJsonFile(SESSION_FILE, next)
  stored = next
}

export async function loadAccountState(): Promise<AccountState> {
  const { encryptedToken, skippedAt, cachedEmail } = session()
  if (!encryptedToken) return { sessionToken: null, skippedAt, cachedEmail }
  if (!uiVisible) console.warn('[account] the session was asked for before the window is visible')
  try {
    const sessionToken = await platform().secrets.open(Buffer.from(encryptedToken, 'base64'))
    return { sessionToken, skippedAt, cachedEmail }
  } catch {
    return { sessionToken: null, skippedAt, cachedEmail }
  }
}

/** Of a sign-in that no keyring could keep: it holds as long as the application runs. */
let heldToken: string | null = null
export const sessionForCore = async (): Promise<string | null> => heldToken ?? (await loadAccountState()).sessionToken

export const canSaveSession = (): Promise<boolean> => platform().secrets.available()

export async function saveSession(token: string, email?: string | null): Promise<void> {
  heldToken = token
  if (!(await canSaveSession()))
    throw new Error('OS secure storage is unavailable, so the session cannot be saved securely on this device.')
  const encryptedToken = Buffer.from(await platform().secrets.seal(token)).toString('base64')
  changeSession({ encryptedToken, skippedAt: null, ...(email ? { cachedEmail: email } : {}) })
}

export function clearSession(): void {
  heldToken = null
  changeSession({ encryptedToken: null })
}

export function setSkipped(skipped: boolean): void {
  changeSession({ skippedAt: skipped ? Date.now() : null })
}

export function clearSessionForNewLaunch(): { hadSession: boolean } {
  const hadSession = session().encryptedToken !== null
  if (hadSession) clearSession()
  return { hadSession }
}

export function getCachedEmail(): string | null {
  return session().cachedEmail
}

export function markUiVisible(): void {
  uiVisible = true
}

/** Counts this launch once when nobody is signed in. */
export function recordAnonLaunch(): void {
  if (countedAnonymous || session().encryptedToken) return
  countedAnonymous = true
  sql("INSERT INTO usage_counters (key, value) VALUES ('anon_launches', 1) ON CONFLICT (key) DO UPDATE SET value = value + 1").run()
}

/** Only tests may work without an account, and never in a packaged build. */
export function anonymousLaunchAllowed(): boolean {
  const { ZV_TEST_USER_DATA, OMBRI_E2E_REQUIRE_ACCOUNT } = process.env
  return !platform().host.packaged && Boolean(ZV_TEST_USER_DATA) && OMBRI_E2E_REQUIRE_ACCOUNT !== '1'
}

/** For tests and for a user-data folder that changed. */
export function forgetSession(): void {
  stored = null
  heldToken = null
  countedAnonymous = false
}

// ── people ───────────────────────────────────────────────────────────────────
let selfAccountId: string | null = null
let directory: readonly DirectoryPerson[] = []

export function getSelfAccountId(): string | null {
  return selfAccountId
}

export function setSelfAccountId(id: unknown): void {
  selfAccountId = typeof id === 'string' && id ? id : null
}

export function setPeopleDirectory(people: unknown): void {
  directory = Array.isArray(people) ? people.flatMap(readPerson) : []
}

function readPerson(value: unknown): DirectoryPerson[] {
  if (!isObject(value) || typeof value.accountId !== 'string' || !value.accountId) return []
  const text = (key: string) => (typeof value[key] === 'string' ? value[key] : null)
  return [
    {
      accountId: value.accountId,
      handle: text('handle') || text('name') || text('email') || '',
      firstName: text('firstName'),
      lastName: text('lastName'),
      role: text('role') ?? '',
    },
  ]
}

export function listPeopleDirectory(): DirectoryPerson[] {
  return [...directory]
}

export function getDirectoryPerson(accountId: string): DirectoryPerson | null {
  return directory.find((person) => person.accountId === accountId) ?? null
}

/** Who stands behind a write made here. */
export function localActor(): string {
  const { encryptedToken, cachedEmail } = session()
  return encryptedToken && cachedEmail ? `user:${cachedEmail}` : 'user:local'
}
