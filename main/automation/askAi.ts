// One question of a flow or a report to the assistant, about nothing that lies on a desk and without the web.
import type { ChatFailure } from '../../shared/assistant/types.ts'

/** The text alone: numbers of sources mean nothing where it is put. */
export async function askAi(prompt: string): Promise<{ ok: true; text: string } | ChatFailure> {
  const [{ sendChat }, { dropUnlistedCitations }] = await Promise.all([import('../ai/chat/index.ts'), import('../ai/chat/replyChecks.ts')])
  const answer = await sendChat({ taskId: null, messages: [{ role: 'user', content: prompt, ts: Date.now() }], webSearch: false })
  return answer.ok ? { ok: true, text: dropUnlistedCitations(answer.message.content, []).trim() } : answer
}
