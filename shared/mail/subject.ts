// The subject that all messages of a conversation share.

const PREFIX = /^(re|fwd?|aw|sv|vs)\s*(\[\d+\])?\s*:\s*/i

export const isAnswer = (subject: string): boolean => PREFIX.test(subject.trim())

export function normalizeMailSubject(subject: string): string {
  let rest = subject.trim()
  while (PREFIX.test(rest)) rest = rest.replace(PREFIX, '')
  return rest.trim().toLowerCase()
}
