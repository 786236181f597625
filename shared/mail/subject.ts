// The subject that all messages of a conversation share.

/** Some count the answers before the colon, some between two prefixes. Elsewhere a number in brackets is that of a ticket. */
const PREFIX = /^(?:re|fwd?|aw|sv|vs)\s*(?:\[\d+\])?\s*:\s*(?:\[\d+\]\s*(?=(?:re|fwd?|aw|sv|vs)\s*:))?/i

export const isAnswer = (subject: string): boolean => PREFIX.test(subject.trim())

export function withoutPrefixes(subject: string): string {
  let rest = subject.trim()
  while (PREFIX.test(rest)) rest = rest.replace(PREFIX, '')
  return rest.trim()
}
export const normalizeMailSubject = (subject: string): string => withoutPrefixes(subject).toLowerCase()
