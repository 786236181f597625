// What is kept of a conversation that was pinned to a desk, and how its texts are folded.
import { isObject, parseJson } from '../records/common.ts'
import type { StoredThreadRequest } from '../records/mail.ts'

export interface MailThreadContent extends StoredThreadRequest {
  /** As it was called when it was pinned. */
  subject?: string
  fromName?: string
}

export function parseMailThreadContent(content: string): MailThreadContent {
  const read = parseJson(content)
  const stored = isObject(read) ? read : {}
  const text = (key: string) => (typeof stored[key] === 'string' && stored[key] ? stored[key] : undefined)
  return {
    mode: stored.mode === 'thread' ? 'thread' : 'one',
    uids: Array.isArray(stored.uids) ? stored.uids.filter((uid): uid is number => Number.isSafeInteger(uid)) : [],
    rootMessageId: text('rootMessageId'),
    subject: text('subject'),
    fromName: text('fromName'),
    accountKey: text('accountKey'),
  }
}

const begins = (line: string) =>
  line.startsWith('>') ||
  /^On .{6,120}\bwrote:$/i.test(line) ||
  /^--+ *(Original|Forwarded) Message/i.test(line) ||
  /^_{10,}$/.test(line) ||
  /^From:\s./.test(line)

/** The history that mail programs put below an answer. A text that begins with it is all there is. */
export function splitQuotedHistory(text: string): { main: string; quoted: string } {
  const lines = text.replaceAll('\r', '').split('\n')
  const at = lines.findIndex((line) => begins(line.trim()))
  if (at < 1) return { main: lines.join('\n').trim(), quoted: '' }
  return { main: lines.slice(0, at).join('\n').trim(), quoted: lines.slice(at).join('\n').trim() }
}
