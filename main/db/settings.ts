// The settings file: where AI runs, which models, and the user's own service keys, sealed by the system's keyring.
import { isObject } from '../../shared/records/common.ts'
import {
  AI_MODES,
  AI_ROUTES,
  type AiMode,
  type AiRoute,
  CONTENT_WRITING,
  type ContentWriting,
  type KeyHint,
  LOCAL_AI_POLICIES,
  type LocalAiIntro,
  type LocalAiPolicy,
  type LocalModelReadiness,
  type OpenAIModels,
  PREFERRED_KEYS,
  type PreferredKey,
  SECRET_NAMES,
  type SecretName,
} from '../../shared/records/settings.ts'
import { platform } from '../platform/contract.ts'
import { readJsonFile, writeJsonFile } from './userData.ts'

const SETTINGS_FILE = 'secrets.json'
const MIGRATION_STEP = 2

interface Settings {
  secrets: Partial<Record<SecretName, string>>
  aiMode?: AiMode
  aiModeStep?: number
  aiModePending?: { kept: AiMode; from: AiMode }
  localAiIntro?: { pending: boolean; from: AiMode | null }
  aiFeatureRoutes: Record<string, AiRoute>
  localAiPolicy?: LocalAiPolicy
  contentWriting?: ContentWriting
  preferredKey?: PreferredKey
  openAIModels: OpenAIModels
  localModelTier?: string
  keepAppsSignedIn?: false
  /** Nothing here asks for it; it stays in the file for releases that do. */
  popupsNative?: true
}

let cached: Settings | null = null
let readiness: ((tier: string | null) => LocalModelReadiness) | null = null

const oneOf = <T extends string>(list: readonly T[], value: unknown): T | undefined => list.find((entry) => entry === value)

function readSettings(file: unknown): Settings {
  const read = isObject(file) ? file : {}
  const pending = isObject(read.aiModePending) ? read.aiModePending : {}
  const kept = oneOf(AI_MODES, pending.kept)
  const intro = isObject(read.localAiIntro) ? read.localAiIntro : null
  const secrets = isObject(read.secrets) ? read.secrets : {}
  return {
    secrets: Object.fromEntries(SECRET_NAMES.flatMap((name) => (typeof secrets[name] === 'string' ? [[name, secrets[name]]] : []))),
    aiMode: oneOf(AI_MODES, read.aiMode),
    aiModeStep: typeof read.aiModeStep === 'number' ? read.aiModeStep : undefined,
    aiModePending: kept ? { kept, from: oneOf(AI_MODES, pending.from) ?? kept } : undefined,
    localAiIntro: intro ? { pending: intro.pending === true, from: oneOf(AI_MODES, intro.from) ?? null } : undefined,
    aiFeatureRoutes: Object.fromEntries(
      Object.entries(isObject(read.aiFeatureRoutes) ? read.aiFeatureRoutes : {}).flatMap(([feature, value]) => {
        const route = oneOf(AI_ROUTES, value)
        return route ? [[feature, route]] : []
      }),
    ),
    localAiPolicy: oneOf(LOCAL_AI_POLICIES, read.localAiPolicy),
    contentWriting: oneOf(CONTENT_WRITING, read.contentWriting),
    preferredKey: oneOf(PREFERRED_KEYS, read.preferredKey),
    openAIModels: knownModels(read.openAIModels),
    localModelTier: typeof read.localModelTier === 'string' && read.localModelTier ? read.localModelTier : undefined,
    keepAppsSignedIn: read.keepAppsSignedIn === false ? false : undefined,
    popupsNative: read.popupsNative === true ? true : undefined,
  }
}

function knownModels(value: unknown): OpenAIModels {
  if (!isObject(value)) return {}
  return Object.fromEntries(
    (['fast', 'standard', 'best'] as const).flatMap((size) => {
      const name = value[size]
      return typeof name === 'string' && /^[A-Za-z0-9._:-]{1,80}$/.test(name) ? [[size, name]] : []
    }),
  )
}

function settings(): Settings {
  if (cached) return cached
  cached = readSettings(readJsonFile(SETTINGS_FILE))
  migrateAiMode(cached)
  return cached
}

/** On disk first: a failed write leaves what we answer as it was. */
function change(changes: Partial<Settings>): void {
  const next = { ...settings(), ...changes }
  writeJsonFile(SETTINGS_FILE, next)
  cached = next
}

/** For tests and for a user-data folder that changed. */
export function forgetSettings(): void {
  cached = null
}

// ── where AI runs ────────────────────────────────────────────────────────────

/** On-device AI became the default; a user without the model keeps the earlier mode until the model is there. */
function migrateAiMode(current: Settings): void {
  const before = JSON.stringify(current)
  if ((current.aiModeStep ?? 0) < MIGRATION_STEP) {
    const mode = current.aiMode ?? 'auto'
    const ready = localModelReadiness(current.localModelTier ?? null) === 'ready'
    const back = current.aiModeStep === 1 && mode === 'local' && !ready
    if (back || mode === 'auto') {
      const kept = back ? (current.localAiIntro?.from ?? 'auto') : mode
      current.aiMode = ready ? 'local' : kept
      if (!ready) current.aiModePending = { kept, from: mode }
      current.localAiIntro = { pending: ready, from: kept }
    }
    current.aiModeStep = MIGRATION_STEP
  }
  if (current.aiFeatureRoutes.assistant === 'local' && current.aiMode !== 'local' && current.secrets.anthropic)
    delete current.aiFeatureRoutes.assistant
  if (JSON.stringify(current) === before) return
  try {
    writeJsonFile(SETTINGS_FILE, current)
  } catch (error) {
    console.error('[settings] the AI mode could not be saved:', error)
  }
}

function localModelReadiness(tier: string | null): LocalModelReadiness {
  try {
    return readiness?.(tier) ?? 'absent'
  } catch {
    return 'absent'
  }
}

export function setLocalModelReadinessProbe(probe: (tier: string | null) => LocalModelReadiness): void {
  readiness = probe
}

export function getAiMode(): AiMode {
  return settings().aiMode ?? 'local'
}

export function setAiMode(mode: unknown): void {
  const known = oneOf(AI_MODES, mode)
  if (known) change({ aiMode: known, aiModePending: undefined })
}

export function localAiMigrationPending(): boolean {
  return settings().aiModePending !== undefined
}

export function completeLocalAiMigration(): boolean {
  const { aiModePending: pending, aiMode } = settings()
  if (!pending) return false
  change({
    aiModePending: undefined,
    ...(aiMode === pending.kept ? { aiMode: 'local', localAiIntro: { pending: true, from: pending.kept } } : {}),
  })
  return true
}

export function getLocalAiIntro(): LocalAiIntro {
  const { localAiIntro } = settings()
  return { pending: localAiIntro?.pending ?? false, from: localAiIntro?.from ?? null, mode: getAiMode() }
}

export function dismissLocalAiIntro(): void {
  change({ localAiIntro: { pending: false, from: settings().localAiIntro?.from ?? null } })
}

export function getAiFeatureRoutes(): Record<string, AiRoute> {
  return { ...settings().aiFeatureRoutes }
}

export function setAiFeatureRoute(feature: string, route: AiRoute | null): void {
  const { [feature]: _, ...others } = settings().aiFeatureRoutes
  const known = oneOf(AI_ROUTES, route)
  change({ aiFeatureRoutes: known ? { ...others, [feature]: known } : others })
}

export const getLocalAiPolicy = (): LocalAiPolicy | null => settings().localAiPolicy ?? null
export const setLocalAiPolicy = (policy: LocalAiPolicy | null): void => change({ localAiPolicy: oneOf(LOCAL_AI_POLICIES, policy) })
export const getContentWriting = (): ContentWriting | null => settings().contentWriting ?? null
export const setContentWriting = (choice: ContentWriting | null): void => change({ contentWriting: oneOf(CONTENT_WRITING, choice) })
export const getPreferredKey = (): PreferredKey | null => settings().preferredKey ?? null
export const setPreferredKey = (key: PreferredKey | null): void => change({ preferredKey: oneOf(PREFERRED_KEYS, key) })
export const getOpenAIModels = (): OpenAIModels => ({ ...settings().openAIModels })
export const setOpenAIModels = (models: OpenAIModels): void =>
  change({ openAIModels: { ...settings().openAIModels, ...knownModels(models) } })
export const getLocalModelTier = (): string | null => settings().localModelTier ?? null
export const setLocalModelTier = (tier: string | null): void => change({ localModelTier: tier || undefined })
export const getKeepAppsSignedIn = (): boolean => settings().keepAppsSignedIn !== false
export const setKeepAppsSignedIn = (keep: boolean): void => change({ keepAppsSignedIn: keep ? undefined : false })

// ── service keys ─────────────────────────────────────────────────────────────

/** Sealed text to key, of this run. */
const opened = new Map<string, string>()

export function encryptionAvailable(): Promise<boolean> {
  return platform().secrets.available()
}

/** An empty text removes the key. Throws a whole sentence when the system has no keyring: nothing is kept in plain text. */
export async function setSecret(name: SecretName, text: string): Promise<void> {
  const key = text.trim()
  if (!key) return clearSecret(name)
  const { secrets } = platform()
  if (!(await secrets.available()))
    throw new Error(
      'This computer has no secure storage available, so the key was not saved. Unlock or set up the system keyring and try again.',
    )
  const sealed = Buffer.from(await secrets.seal(key)).toString('base64')
  opened.set(sealed, key)
  change({ secrets: { ...settings().secrets, [name]: sealed } })
}

export function clearSecret(name: SecretName): void {
  const { [name]: _, ...others } = settings().secrets
  change({ secrets: others })
}

async function readSecret(name: SecretName): Promise<string | null> {
  const sealed = settings().secrets[name]
  if (!sealed) return null
  try {
    const key = opened.get(sealed) ?? (await platform().secrets.open(Buffer.from(sealed, 'base64')))
    opened.set(sealed, key)
    return key || null
  } catch {
    return null
  }
}

/** What `resolveAnthropicKey` and its like answer, for decisions that cannot wait; null until a stored key was read once. */
export function keyAtHand(name: SecretName): string | null {
  const sealed = settings().secrets[name]
  return (sealed && opened.get(sealed)) || process.env[VARIABLES[name]]?.trim() || null
}

/** What the window may know of a key. */
export async function getKeyHint(name: SecretName): Promise<KeyHint> {
  const key = await readSecret(name)
  return { hasKey: key !== null, last4: key?.slice(-4) ?? null }
}

const VARIABLES = {
  anthropic: 'ANTHROPIC_API_KEY',
  openai: 'OPENAI_API_KEY',
  tenor: 'TENOR_API_KEY',
  pexels: 'PEXELS_API_KEY',
  removebg: 'REMOVEBG_API_KEY',
} as const satisfies Record<SecretName, string>

/** The user's own key, else that of the environment. Read at every call, so that a change holds from the next request on. */
async function resolveKey(name: SecretName): Promise<string | null> {
  return (await readSecret(name)) ?? (process.env[VARIABLES[name]]?.trim() || null)
}
export const resolveAnthropicKey = (): Promise<string | null> => resolveKey('anthropic')
export const resolveOpenAIKey = (): Promise<string | null> => resolveKey('openai')
export const resolveTenorKey = (): Promise<string | null> => resolveKey('tenor')
export const resolvePexelsKey = (): Promise<string | null> => resolveKey('pexels')
export const resolveRemoveBgKey = (): Promise<string | null> => resolveKey('removebg')
