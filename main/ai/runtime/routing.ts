// Decides where a request runs: purpose in, the text for the request's model field out. Settings and keys are read at
// every decision, so a change holds from the next request on.
import { type AiFeature, type AiPurpose, AUTO_ROUTING, featureForPurpose, PURPOSE_FOR_FEATURE } from '../../../shared/ai/features.ts'
import { MODEL_FAMILIES, MODEL_HAIKU, type ModelMode } from '../../../shared/ai/models.ts'
import type { AiMode, AiRoute, ContentWriting, LocalAiPolicy, PreferredKey } from '../../../shared/records/settings.ts'
import { type FeatureGate, MEASURED } from './gates.ts'
import type { AiClient } from './types.ts'

export const DEFAULT_LOCAL_POLICY: LocalAiPolicy = 'local-first'
export const DEFAULT_CONTENT_WRITING: ContentWriting = 'cloud-if-key'
export const DEFAULT_PREFERRED_KEY: PreferredKey = 'anthropic'

export interface RouterSettings {
  aiMode(): AiMode
  featureRoutes(): Partial<Record<string, AiRoute>>
  policy?(): LocalAiPolicy | null
  contentWriting?(): ContentWriting | null
  preferredKey?(): PreferredKey | null
}
/** The provider's client now, or null without its key. */
export type CloudProviders = Record<PreferredKey, () => AiClient | null>

let settings: RouterSettings = { aiMode: () => 'auto', featureRoutes: () => ({}) }
let providers: CloudProviders = { anthropic: () => null, openai: () => null }
let tagger = (_purpose: string, cloudModel: string): string => cloudModel
let modelForConsent: (purpose: string) => string | undefined = () => MODEL_HAIKU
let modelMode: ModelMode = 'auto'

export function setRouterSettings(record: RouterSettings): void {
  settings = record
}
export function setCloudProviders(record: CloudProviders): void {
  providers = record
}
export function setModelTagger(tag: typeof tagger): void {
  tagger = tag
}
export function setCloudModelResolver(resolve: typeof modelForConsent): void {
  modelForConsent = resolve
}

export const getModelMode = (): ModelMode => modelMode
export function setModelMode(mode: string): void {
  modelMode = Object.hasOwn(MODEL_FAMILIES, mode) ? (mode as ModelMode) : 'auto'
}

export const currentLocalPolicy = (): LocalAiPolicy => settings.policy?.() ?? DEFAULT_LOCAL_POLICY
export const currentContentWriting = (): ContentWriting => settings.contentWriting?.() ?? DEFAULT_CONTENT_WRITING
export const currentPreferredKey = (): PreferredKey => settings.preferredKey?.() ?? DEFAULT_PREFERRED_KEY

// ── which cloud model ────────────────────────────────────────────────────────

/** None for purposes whose requests name a model themselves. */
export function resolveCloudModel(purpose: string): string | undefined {
  if (modelMode !== 'auto') return MODEL_FAMILIES[modelMode]
  return Object.hasOwn(AUTO_ROUTING, purpose) ? AUTO_ROUTING[purpose as keyof typeof AUTO_ROUTING] : undefined
}
export const consentModel = (purpose: string): string => modelForConsent(purpose) ?? MODEL_HAIKU

/** For a request's model field. */
export const resolveModel = (purpose: AiPurpose): string => tagger(purpose, resolveCloudModel(purpose) ?? MODEL_HAIKU)
/** The same for a caller that chose its cloud model itself. */
export const routeModel = (purpose: AiPurpose, cloudModel: string): string => tagger(purpose, cloudModel)

// ── which way ────────────────────────────────────────────────────────────────

const CONTENT_WRITING_FEATURES: readonly AiFeature[] = ['office', 'writing', 'build']
const KEY_FIRST_FEATURES: readonly AiFeature[] = [...CONTENT_WRITING_FEATURES, 'assistant']

/** Until the user has chosen, the key that is there answers. */
export function providerChoice(): 'local' | 'byok' | 'openai' | 'cloud' {
  const mode = settings.aiMode()
  if (mode !== 'auto') return mode
  return !providers.anthropic() && providers.openai() ? 'openai' : 'cloud'
}
const featureRoute = (feature: AiFeature): AiRoute | undefined => settings.featureRoutes()[feature]

export function routeForPurpose(purpose: string): AiRoute {
  const own = featureRoute(featureForPurpose(purpose))
  if (own) return own
  const choice = providerChoice()
  return choice === 'local' || choice === 'openai' ? choice : 'cloud'
}

/** With AI on this device, writing and answers still go to the user's own key when one is saved. */
export function contentKeyFor(purpose: string): PreferredKey | null {
  const feature = featureForPurpose(purpose)
  if (!KEY_FIRST_FEATURES.includes(feature) || providerChoice() !== 'local' || featureRoute(feature)) return null
  if (currentContentWriting() !== 'cloud-if-key') return null
  const first = currentPreferredKey()
  const order: PreferredKey[] = [first, first === 'anthropic' ? 'openai' : 'anthropic']
  return order.find((key) => providers[key]()) ?? null
}

export function effectiveRouteFor(feature: AiFeature): AiRoute {
  const purpose = PURPOSE_FOR_FEATURE[feature] ?? 'chat'
  const route = contentKeyFor(purpose) ?? routeForPurpose(purpose)
  return route === 'cloud' && providerChoice() === 'byok' ? 'anthropic' : route
}

export const anyLocalRouting = (): boolean =>
  providerChoice() === 'local' || Object.values(settings.featureRoutes()).some((route) => route === 'local')

// ── the model field ──────────────────────────────────────────────────────────

const PROVIDERS = ['cloud', 'anthropic', 'openai', 'key-anthropic', 'key-openai'] as const
export type RouteProvider = (typeof PROVIDERS)[number]
export interface Route {
  provider: RouteProvider
  purpose: string
  model: string
}

export function tagModel(purpose: string, cloudModel: string): string {
  const key = contentKeyFor(purpose)
  if (key) return `route:key-${key}:${purpose}:${cloudModel}`
  const route = routeForPurpose(purpose)
  return route === 'local' ? `local:${purpose}` : `route:${route}:${purpose}:${cloudModel}`
}

/** None for "local:" and for plain model names. The model keeps its own colons. */
export function parseRoute(model: string): Route | null {
  const [, provider, purpose, name] = /^route:([^:]+):([^:]+):(.+)$/s.exec(model) ?? []
  const known = PROVIDERS.find((word) => word === provider)
  if (known && purpose && name) return { provider: known, purpose, model: name }
  const [, older, plain] = /^cloudroute:([^:]+):(.+)$/s.exec(model) ?? []
  return older && plain ? { provider: 'cloud', purpose: older, model: plain } : null
}
export const isLocalTag = (model: string): boolean => model.startsWith('local:')
export const purposeOfModel = (model: string): string => (isLocalTag(model) && model.slice('local:'.length)) || 'generic'

export const keyOfProvider = (provider: RouteProvider): PreferredKey | null =>
  provider === 'key-anthropic' ? 'anthropic' : provider === 'key-openai' ? 'openai' : null

export function providerClient(provider: RouteProvider, cloud: AiClient | null): AiClient | null {
  if (provider === 'cloud') return cloud
  return providers[provider === 'openai' || provider === 'key-openai' ? 'openai' : 'anthropic']()
}

// ── gates of this device ─────────────────────────────────────────────────────

export const localGateFor = (purpose: string): FeatureGate => MEASURED[featureForPurpose(purpose)]

export function effectiveGate(purpose: string): FeatureGate {
  const measured = localGateFor(purpose)
  if (currentLocalPolicy() !== 'local-first') return measured
  if (measured.family === 'media') return { ...measured, gate: 'cloud-only' }
  if (KEY_FIRST_FEATURES.includes(measured.family) && currentContentWriting() === 'ask') return measured
  return measured.gate === 'cloud-only' ? { ...measured, gate: 'labelled' } : measured
}
