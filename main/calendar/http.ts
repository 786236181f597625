// Requests to calendar services. Each has a time limit and a size limit: calendars are read one after another, and a silent
// server would hold up all of them.

export const REQUEST_MS = 30_000
export const MOST_BYTES = 32 * 2 ** 20
export const USER_AGENT = 'OmbriDesk Calendar Sync'

export interface Reply {
  ok: boolean
  status: number
  statusText: string
  text: string
}

/** Rejects when it is longer than a calendar can be. */
export async function readText(body: AsyncIterable<Uint8Array> | null): Promise<Uint8Array> {
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of body ?? []) {
    length += piece.length
    if (length > MOST_BYTES) throw new Error('That calendar is too large to be read.')
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

export async function request(address: string, { headers, ...options }: RequestInit = {}): Promise<Reply> {
  const answer = await fetch(address, {
    ...options,
    headers: { 'User-Agent': USER_AGENT, ...headers },
    signal: AbortSignal.timeout(REQUEST_MS),
  })
  const { ok, status, statusText } = answer
  return { ok, status, statusText, text: new TextDecoder().decode(await readText(answer.body as AsyncIterable<Uint8Array> | null)) }
}

export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  if (error.name === 'TimeoutError' || error.name === 'AbortError') return 'The calendar service did not answer in time.'
  // The reason of a failed request may stand one level down, in words for programmers when it has a code.
  const cause = error.cause instanceof Error ? error.cause : error
  const code = 'code' in cause ? String(cause.code) : ''
  if (/EPROTO|SSL|CERT|SIGNED|UNABLE_TO/.test(code)) return 'The calendar service has no secure connection that can be trusted.'
  if (code) return 'The calendar service could not be reached.'
  return cause.message || error.message
}

export const refused = ({ status, statusText }: Pick<Reply, 'status' | 'statusText'>): string =>
  `The calendar service answered ${[status, statusText].filter(Boolean).join(' ')}.`

export function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Record<string, unknown>) : null
  } catch {
    return null
  }
}
