// One request to an address of the user's choice. The answer's body is never read.
import type { WebhookRequest, WebhookResult } from '../../bridge/families/webhooks.ts'

const TIMEOUT = 15_000

export async function sendWebhook({ url, body, method, contentType }: WebhookRequest, timeout = TIMEOUT): Promise<WebhookResult> {
  const failed = (error: string, status: number | null = null) => ({ ok: false, status, error })
  if (typeof url !== 'string' || !URL.canParse(url) || !/^https?:$/.test(new URL(url).protocol)) return failed('Enter a valid http(s) URL.')
  try {
    const answer = await fetch(url, {
      method: typeof method === 'string' && method.toUpperCase() === 'PUT' ? 'PUT' : 'POST',
      headers: { 'Content-Type': typeof contentType === 'string' && contentType ? contentType : 'application/json' },
      body: typeof body === 'string' ? body : '',
      signal: AbortSignal.timeout(timeout),
    })
    await answer.body?.cancel()
    return answer.ok ? { ok: true, status: answer.status, error: null } : failed(`HTTP ${answer.status}`, answer.status)
  } catch (error) {
    if (error instanceof Error && error.name === 'TimeoutError') return failed('Request timed out.')
    // "fetch failed" says nothing; its cause does.
    const cause = error instanceof Error && error.cause instanceof Error ? error.cause.message : ''
    return failed(cause || (error instanceof Error ? error.message : String(error)))
  }
}
