// What leaves the computer for a search: the subject of a request, without what we are asked to make of it.

const MOST = 240
const LEAST_LEFT = 8

const OPENER = /^(?:(?:can you|could you|please|hey|ok|okay)\s+)*/i
const WISH = /^(?:(?:help me|i want|i need|i'?d like)\s+(?:to\s+)?)?(?:and\s+(?:go\s+)?(?:ahead\s+)?)?/i
const VERB =
  /^(?:build|create|make|set\s*up|add|generate|draft|put together|design|populate|fill(?:\s+(?:in|out))?|research)\s+(?:me\s+)?(?:(?:a|an|the|some|my)\s+)?/i
const NOUN = '(?:desks?|tables?|widgets?|work widgets?|pages?|boards?|trackers?|spreadsheets?|sheets?|lists?|canvas|workspaces?)'
const LEADING = new RegExp(
  `^${NOUN}\\s+(?:(?:of|for|to|that|which|tracking|track|listing|covering|comparing|showing|about|with|on)\\s+)+(?:(?:the|an?|my|all)\\s+)?`,
  'i',
)
const TRAILING = new RegExp(`\\s*(?:\\b(?:as|in|on|into|to)\\s+)?(?:\\b(?:an?|the|my|this)\\s+)?\\b${NOUN}[\\s.!]*$`, 'i')

function withoutPreamble(text: string): string {
  const rest = text.replace(OPENER, '').replace(WISH, '')
  return VERB.test(rest) ? rest.replace(VERB, '').trim() : text
}
const times = (count: number, text: string, step: (text: string) => string): string => {
  const next = step(text)
  return count > 1 && next !== text ? times(count - 1, next, step) : next
}

export function deriveQuery(request: string, extraContext: readonly string[] = []): string {
  let query = times(3, request.replace(/\s+/g, ' ').trim(), withoutPreamble)
  query = times(2, query, (text) => text.replace(LEADING, '').trim())
  const shorter = query.replace(TRAILING, '').trim()
  if (shorter.length >= LEAST_LEFT) query = shorter
  const whole = [query, ...extraContext.map((term) => term.trim())].filter(Boolean).join(' ')
  return whole.length > MOST ? whole.slice(0, MOST).replace(/\s+\S*$/, '') : whole
}
