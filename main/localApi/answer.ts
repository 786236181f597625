// A request to the local API once its caller is known, and what it gets.
import type { IncomingMessage } from 'node:http'
import type { Caller } from './mcp/types.ts'

export interface Asked {
  method: string
  path: string
  query: URLSearchParams
  request: IncomingMessage
  caller: Caller
}
export interface Answer {
  status: number
  /** Absent: no body. */
  body?: unknown
  /** The connection ends with the answer. */
  isLast?: boolean
}
export const refusal = (status: number, error: string): Answer => ({ status, body: { error } })
