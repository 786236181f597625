// What a route answers when it is no plain JSON.
import type { Readable } from 'node:stream'

/** What is no JSON: a page, a file; or another status. */
export class Reply {
  readonly status: number
  readonly headers: Record<string, string>
  readonly body: string | Buffer | Readable
  constructor(status: number, headers: Record<string, string>, body: string | Buffer | Readable = '') {
    this.status = status
    this.headers = headers
    this.body = body
  }
}
export const jsonReply = (status: number, text: string) => new Reply(status, { 'content-type': 'application/json' }, text)
