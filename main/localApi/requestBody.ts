// Reads the body of a request, up to a limit.
import type { IncomingMessage } from 'node:http'

export const MAX_BODY_BYTES = 1_000_000
/** Whoever is still sending when the connection is cut never reads the answer, so the rest is let through for a moment. */
const LET_THROUGH_MS = 1000

export type ReadBody = { ok: true; value: unknown } | { ok: false; reason: 'too_large' | 'malformed' }

export function readBody(request: IncomingMessage): Promise<ReadBody> {
  return new Promise((done) => {
    let chunks: Buffer[] = []
    let size = 0
    let cut: NodeJS.Timeout | undefined
    const tooLarge = () => done({ ok: false, reason: 'too_large' })
    request.on('data', (chunk: Buffer) => {
      size += chunk.length
      if (size <= MAX_BODY_BYTES) chunks.push(chunk)
      else {
        chunks = []
        cut ??= setTimeout(tooLarge, LET_THROUGH_MS)
      }
    })
    request.on('error', () => done({ ok: false, reason: 'malformed' }))
    request.on('close', () => done({ ok: false, reason: 'malformed' }))
    request.on('end', () => {
      clearTimeout(cut)
      if (size > MAX_BODY_BYTES) tooLarge()
      else done(parseBody(Buffer.concat(chunks).toString('utf8')))
    })
  })
}

function parseBody(text: string): ReadBody {
  if (!text) return { ok: true, value: {} }
  try {
    return { ok: true, value: JSON.parse(text) }
  } catch {
    return { ok: false, reason: 'malformed' }
  }
}
