// What happens to a model's finished text before the user sees it as an answer.
import { actionKindEntry } from '../../../shared/assistant/kinds.ts'
import { parseChatJson } from '../../../shared/assistant/parseReply.ts'
import type {
  ChatProposal,
  ChatQuestion,
  ChatRequest,
  ChatResponse,
  ChatSuccess,
  CitedSource,
  MentionReport,
} from '../../../shared/assistant/types.ts'
import { buildGreenLit, claimsCompletedWork } from './claims.ts'

export interface ChatGateContext {
  discovery: boolean
  /** The user has agreed to build. */
  greenLit: boolean
  supportsQuestions: boolean
  /** The user stopped the answer: that it is cut is no news. */
  stopped?: boolean
}
const OPEN_GATE: ChatGateContext = { discovery: false, greenLit: true, supportsQuestions: false }

export const HELD_BUILD_QUESTION: ChatQuestion = {
  prompt: 'Ready to make this real?',
  options: ['Create the desk', 'Keep exploring'],
  allowFreeText: true,
}
export const UNBACKED_CLAIM_NOTICE =
  '**Nothing above was actually created.** I described that as done, but no change was prepared, so there is no card here to apply. Ask me again — naming the desk or work widget you mean — and I will produce it as something you can accept.'
const CUT_REPLY_NOTICE = '*This answer was cut off before it finished — say "continue" and I will pick up where it stopped.*'

export const chatGateContext = ({ mode, messages, supportsQuestions }: ChatRequest): ChatGateContext => ({
  discovery: mode === 'discovery',
  greenLit: buildGreenLit(messages),
  supportsQuestions: supportsQuestions ?? false,
})

/** An address inside the application is none that a browser opens. */
export const isUnapplicableProposal = (proposal: ChatProposal): boolean =>
  proposal.kind === 'open-url' && !/^https?:\/\//i.test(proposal.url)

interface Gated {
  proposals: ChatProposal[]
  question?: ChatQuestion
  notice: string | null
}
/** While the user still explores, nothing is created. */
export function gateCreation(
  proposals: ChatProposal[],
  question: ChatQuestion | undefined,
  { discovery, greenLit, supportsQuestions }: ChatGateContext,
): Gated {
  const allowed = discovery && !greenLit ? proposals.filter(({ kind }) => !actionKindEntry(kind)?.creates) : proposals
  const held = proposals.length - allowed.length
  if (!held) return { proposals, question, notice: null }
  const what = held === 1 ? 'that build' : `those ${held} pieces`
  return {
    proposals: allowed,
    question: question ?? (supportsQuestions ? HELD_BUILD_QUESTION : undefined),
    notice: `I held ${what}. Nothing gets created in discovery until you say the word.`,
  }
}

/** `truncated`: the envelope ended among its actions. */
export function actionOutcomeNotice({
  applied,
  dropped,
  truncated,
}: {
  applied: number
  dropped: number
  truncated: boolean
}): string | null {
  const changes = dropped === 1 ? 'change' : 'changes'
  if (!applied) {
    if (truncated) {
      const what = dropped > 1 ? `the ${dropped} changes` : dropped ? 'the change' : 'the changes'
      return `**Nothing above was actually applied.** I ran out of room part-way through writing ${what}, so nothing came through complete. Ask me to do them one at a time, or with shorter content in each.`
    }
    if (!dropped) return null
    const tried = dropped === 1 ? 'one change and it was' : `${dropped} changes and they were`
    return `**Nothing above was actually applied.** I tried ${tried} rejected before running — usually because a document or record I named does not exist. Tell me which one you mean, or open it and ask again from there.`
  }
  if (truncated && dropped)
    return `I ran out of room before finishing, so ${dropped} more ${changes} did not come through. Ask me to continue for the rest.`
  if (truncated)
    return `Your request was large, so I set up the first ${applied} ${applied === 1 ? 'item' : 'items'} that fit. Ask me to continue for the rest, or break the request into smaller parts.`
  if (dropped)
    return `${dropped} other ${changes} could not be prepared — usually something I named does not exist. Tell me which one you meant and I will redo just that.`
  return null
}

/** Numbers that name no source would look like one. Code keeps its brackets. */
export function dropUnlistedCitations(text: string, sources: readonly CitedSource[]): string {
  const listed = new Set(sources.map(({ n }) => String(n)))
  return text
    .split(/(```[\s\S]*?(?:```|$)|`[^`\n]*`)/)
    .map((part, at) =>
      at % 2
        ? part
        : part.replace(/( ?)\[(\d{1,3}(?:\s*,\s*\d{1,3})*)\](?![(:])/g, (marker, gap: string, given: string) => {
            const numbers = given.split(/\s*,\s*/)
            const known = numbers.filter((number) => listed.has(number))
            if (known.length === numbers.length) return marker
            return known.length ? `${gap}[${known.join(', ')}]` : ''
          }),
    )
    .join('')
}

const joined = (...parts: (string | null | undefined)[]): string => parts.filter((part) => part?.trim()).join('\n\n')

/** null when the text holds no readable envelope. */
export function buildChatResponse(
  rawText: string,
  sources: CitedSource[],
  mentions: MentionReport[],
  gate: ChatGateContext = OPEN_GATE,
): ChatSuccess | null {
  const parsed = parseChatJson(rawText)
  if (!parsed) return null
  const applicable = parsed.proposals.filter((proposal) => !isUnapplicableProposal(proposal))
  const { proposals, question, notice } = gateCreation(applicable, parsed.question, gate)
  const reply = dropUnlistedCitations(parsed.reply, sources)
  const dropped = parsed.dropped + parsed.proposals.length - applicable.length
  // What was held back is told by its own notice: it neither failed nor was cut off.
  const outcome =
    notice && !proposals.length
      ? null
      : actionOutcomeNotice({ applied: proposals.length, dropped, truncated: parsed.truncated && !parsed.replyCut && !gate.stopped })
  const content = reply.trim() ? reply : proposals.length ? "Here's what I can set up:" : ''
  const isBare = !outcome && !notice && !proposals.length && !question
  const text = joined(
    content,
    outcome ?? (parsed.replyCut && content && !gate.stopped ? CUT_REPLY_NOTICE : null),
    notice,
    isBare && claimsCompletedWork(content) ? UNBACKED_CLAIM_NOTICE : null,
  )
  if (!text && !question && !parsed.blocks) return null
  return {
    ok: true,
    message: { role: 'assistant', content: text, ts: Date.now() },
    ...(proposals.length && { proposals }),
    ...(sources.length && { sources }),
    ...(question && { question }),
    ...(mentions.length && { mentions }),
    ...(parsed.blocks && { blocks: parsed.blocks }),
  }
}

export const needsActionRepair = (response: ChatResponse): boolean =>
  response.ok && !response.proposals?.length && !response.question && response.message.content.endsWith(UNBACKED_CLAIM_NOTICE)

/** For a text that holds no envelope. */
export function unparseableChatResponse(
  text: string,
  stopReason: string | null,
  sources: CitedSource[],
  mentions: MentionReport[],
): ChatResponse {
  const failure = (error: string): ChatResponse => ({ ok: false, error })
  if (stopReason === 'max_tokens')
    return failure(
      'Your request produced more than I could fit in one response. Try asking for a smaller workspace, or split it across two messages.',
    )
  if (/^\s*(?:\{|```)/.test(text))
    return failure(
      'That answer came back in a shape I could not read, and none of it was recoverable. Ask again — the second attempt usually lands.',
    )
  if (!text.trim())
    return failure(
      'The model returned nothing at all. That is usually a provider hiccup — ask again, and if it keeps happening check Settings → AI.',
    )
  return {
    ok: true,
    message: { role: 'assistant', content: dropUnlistedCitations(text, sources), ts: Date.now() },
    ...(sources.length && { sources }),
    ...(mentions.length && { mentions }),
  }
}
