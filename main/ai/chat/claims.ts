// Finds out what was said: whether the user asks to build, agrees to an offer, and whether the assistant claims to have done
// something that it did not even propose.

const BUILD_ASK =
  /\b(?:create|build|make|set ?up|spin up|generate|start)\b[^.?!]{0,40}\b(?:desk|workspace|board|room)\b|\bcreate (?:it|this|that|one)\b|\bbuild (?:it|this|that|one)\b|\bturn (?:this|it|that) into a desk\b|\bmake (?:this|it) real\b/i
const ACCEPTANCE =
  /^(?:yes|yeah|yep|sure|ok|okay|sounds good|perfect|please do|do it|go ahead|let['’]?s (?:do it|go|build(?: it)?)|i['’]?m ready|ready)(?![\p{L}\p{N}_])/iu
const OFFER =
  /\b(?:want me to|shall i|should i|would you like me to|ready (?:for me )?to)\b[^.?!]{0,60}\b(?:create|build|set ?up|make)\b|\bcreate (?:the|this|your|a) (?:desk|workspace)\b/i

export const isBuildAsk = (text: string): boolean => BUILD_ASK.test(text.trim())
export const isAcceptance = (text: string): boolean => ACCEPTANCE.test(text.trim())
export const offersCreation = (text: string): boolean => OFFER.test(text)

/** The user has agreed to build, with this message or by accepting the last offer. */
export function buildGreenLit(messages: readonly { role: string; content: string }[]): boolean {
  const last = messages.findLastIndex(({ role }) => role === 'user')
  const text = messages[last]?.content ?? ''
  if (isBuildAsk(text)) return true
  if (!isAcceptance(text)) return false
  const before = messages.slice(0, last).findLast(({ role }) => role === 'assistant')
  return before !== undefined && offersCreation(before.content)
}

const DID = '(?:created|added|made|set up|built|generated|put|placed|updated|inserted|dropped|filed)'
const FILLER = '(?:(?:just|now|also|already|then|successfully|gone ahead and)\\s+)*'
const CLAIMS = [
  new RegExp(`\\bI(?:['’]ve| have)?\\s+${FILLER}${DID}\\b`, 'i'),
  new RegExp(`^\\s*${DID}\\b`, 'im'),
  new RegExp(`^\\s*(?:done|all set|there you go)[^\\p{L}\\p{N}_\\n]{0,4}${DID}\\b`, 'imu'),
  /\b(?:is|are)\s+(?:now\s+)?(?:ready|set up|live|in place|on your desk)\b/i,
]
const WORKSPACE_OBJECT =
  /\b(?:desk|widget|table|row|column|cell|page|document|doc|sheet|spreadsheet|slide|deck|note|sticky|card|todo|to-do|checklist|task|subtask|agent|diagram|mind ?map|section|knowledge entry|field|timer|chart)s?\b/i
/** Offers and plans, in whose sentence nothing counts as a claim. */
const NOT_YET =
  /\b(?:I (?:can|could|would)|shall I|should I|do you want|would you like|want me to|if you(?:['’]d| would) like|let me know|I['’]?ll|I will|you (?:can|could)|you(?:['’]d| would) need to|to do (?:this|that),? (?:I|you))\b/i

export function claimsCompletedWork(reply: string): boolean {
  return reply
    .split(/(?<=[.!?])\s+|\n/)
    .some((piece) => WORKSPACE_OBJECT.test(piece) && !NOT_YET.test(piece) && CLAIMS.some((claim) => claim.test(piece)))
}
