// Where AI runs, in words.
import type { AiFeature } from '../../../../shared/ai/features.ts'
import type { LocalAiStatus } from '../../../../shared/ai/status.ts'
import type { AiRoute } from '../../../../shared/records/settings.ts'

export const ROUTE_LABELS: Record<AiRoute, string> = {
  local: 'On this device',
  cloud: 'Cloud AI (account default)',
  anthropic: 'Your Anthropic key',
  openai: 'Your OpenAI key',
}
/** For use inside a sentence. */
export const ROUTE_PHRASES: Record<AiRoute, string> = {
  local: 'on this device',
  cloud: 'cloud AI',
  anthropic: 'your Anthropic key',
  openai: 'your OpenAI key',
}
export const SOURCE_PHRASES: Record<LocalAiStatus['provider'], string> = {
  local: 'on this device',
  byok: 'your Anthropic key',
  openai: 'your OpenAI key',
  cloud: 'cloud AI',
}

export const listed = (parts: string[]) =>
  parts.length < 2 ? parts.join('') : `${parts.slice(0, -1).join(', ')} and ${parts.at(-1) ?? ''}`

/** The model that runs here is on this computer, and not only on offer. */
export const hasModel = ({ tiers, activeTier }: LocalAiStatus): boolean => tiers.some(({ id, installed }) => id === activeTier && installed)

export function whereNow(feature: AiFeature, status: LocalAiStatus): string {
  const { provider, effectiveRoutes, gates, cloudProviders } = status
  if (feature === 'media') {
    return provider === 'local'
      ? 'Asks before each request, then sends images to OpenAI and backgrounds to remove.bg. Never runs on this device'
      : 'OpenAI for images and remove.bg for backgrounds, with your keys'
  }
  const route = effectiveRoutes[feature]
  if (route === 'local' && gates[feature].gate === 'cloud-only') return 'Asks before each request to use cloud AI'
  if (route === 'local') return hasModel(status) ? 'This device' : 'This device, once it has a model'
  if (!cloudProviders[route === 'openai' ? 'openai' : 'anthropic']) return `Needs your ${route === 'openai' ? 'OpenAI' : 'Anthropic'} key`
  return { cloud: 'Cloud AI', anthropic: 'Anthropic, with your key', openai: 'OpenAI, with your key' }[route]
}

/** 1,500 as "1.5k". */
export function tokenCount(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}

export const errorText = (error: unknown, otherwise = 'Something went wrong.') =>
  error instanceof Error && error.message ? error.message : otherwise
