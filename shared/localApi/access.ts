// The local API as the core and the page know it: where it answers, who may call it, and what it tells the window.

export const API_HOST = '127.0.0.1'
export const DEFAULT_API_PORT = 8787
export const TOKEN_PREFIX = 'omb_'

export const API_SCOPES = ['read', 'write'] as const
export type ApiScope = (typeof API_SCOPES)[number]

/** What is known of a token once it has been shown: never its text. */
export interface ApiToken {
  id: string
  name: string
  scopes: string[]
  createdAt: number
  lastUsedAt: number | null
}
export interface NewApiToken {
  token: ApiToken
  /** Shown once and stored nowhere. */
  secret: string
}

export interface ApiConfig {
  enabled: boolean
  port: number
}
export interface ApiStatus extends ApiConfig {
  host: typeof API_HOST
  running: boolean
  /** A whole sentence. */
  error?: string
}

const LEAST_PORT = 1024
const LAST_PORT = 65_535
export const isValidApiPort = (port: unknown): port is number =>
  Number.isInteger(port) && Number(port) >= LEAST_PORT && Number(port) <= LAST_PORT

export const addressOf = ({ host, port }: Pick<ApiStatus, 'host' | 'port'>): string => `http://${host}:${port}`

/** What an outside program may have written. Tables, open documents and the widgets of desks are told of by their own events. */
export type WrittenKind =
  'desks' | 'workItems' | 'documents' | 'timeBlocks' | 'knowledge' | 'meetings' | 'contacts' | 'decisions' | 'templates'
