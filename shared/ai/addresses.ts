// Where the AI services are. Two variables of the environment point elsewhere: a proxy, or a server of a test.
type Environment = Readonly<Record<string, string | undefined>>
const plain = (address: string) => address.trim().replace(/\/+$/, '')

export const anthropicAddress = (environment: Environment): string => plain(environment.ANTHROPIC_BASE_URL || 'https://api.anthropic.com')
/** With its version. */
export const openAIAddress = (environment: Environment): string => plain(environment.OPENAI_BASE_URL || 'https://api.openai.com/v1')
export const REMOVE_BACKGROUND_ADDRESS = 'https://api.remove.bg/v1.0/removebg'

const AI_HOSTS = [
  'api.anthropic.com',
  'api.openai.com',
  'api.remove.bg',
  'duckduckgo.com',
  'html.duckduckgo.com',
  'lite.duckduckgo.com',
  'links.duckduckgo.com',
]

const read = (address: string): URL | null => {
  try {
    return new URL(address)
  } catch {
    return null
  }
}
/** An address that took a service's place counts by host and port: a model server beside it on this computer does not. */
export function isAiServiceUrl(address: string, environment: Environment = {}): boolean {
  const url = read(address)
  if (!url) return false
  const host = url.hostname.toLowerCase()
  if (AI_HOSTS.some((known) => host === known || host.endsWith(`.${known}`))) return true
  return [environment.ANTHROPIC_BASE_URL, environment.OPENAI_BASE_URL].some((other) => other && read(other)?.host === url.host)
}
