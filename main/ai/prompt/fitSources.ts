// Puts what was found for a question into a prompt: how each source is written, and which of them fit.
import { cutText } from '../../../shared/cutText.ts'
import { localRetrievalBudgetFor, RETRIEVAL_TOTAL_CHAR_BUDGET } from './localWindow.ts'
import { asOneLine } from './material.ts'
import { cutToSize, promptSize } from './promptSize.ts'

/** What a prompt reads of a retrieved source. */
export interface PromptSource {
  title: string
  docType: string
  /** Its passages. */
  text: string
  category?: string
  dates?: readonly string[]
  entities?: readonly string[]
  summary?: string
}
export interface FittedSources<Source> {
  kept: Source[]
  dropped: number
}

/** The most text of one source that any prompt carries. */
export const SOURCE_PROMPT_CAP = 6000
/** Room for the text around the sources of a chat turn. */
export const RETRIEVAL_FRAME_CHARS = 1500
export const MIN_FITTED_PASSAGE = 400
const LINE_OVERHEAD = 24
const BLOCK_OVERHEAD = 8
const LEAST_FIRST_BLOCK = 1000
const MOST_DETAILS = 8
const SHORTENED = ' [shortened to fit]'

export function groundingBlock(source: PromptSource, index: number): string {
  const { title, docType, category, dates = [], entities = [], summary, text } = source
  const head = [
    `[${index + 1}] ${asOneLine(title)} (${docType})`,
    category && `Category: ${category}`,
    dates.length && `Dates: ${dates.slice(0, MOST_DETAILS).join(', ')}`,
    entities.length && `Mentions: ${entities.slice(0, MOST_DETAILS).join(', ')}`,
    summary && `Summary: ${summary}`,
  ]
  return `${head.filter((line) => line).join('\n')}\n${text}`
}

export const retrievalSourceLine = ({ title, docType, text }: PromptSource, index: number): string =>
  `[${index + 1}] (${docType}) ${asOneLine(title)}: ${cutText(asOneLine(text), SOURCE_PROMPT_CAP)}`

/** For cloud models: whole sources, the first one always. */
export function packSources<Source extends PromptSource>(
  sources: readonly Source[],
  budget = RETRIEVAL_TOTAL_CHAR_BUDGET,
): FittedSources<Source> {
  let used = 0
  const end = sources.findIndex(({ text }, at) => {
    used += Math.min(text.length, SOURCE_PROMPT_CAP)
    return at > 0 && used > budget
  })
  const kept = end < 0 ? [...sources] : sources.slice(0, end)
  return { kept, dropped: sources.length - kept.length }
}

/** For the chat on this device. Stops at the first source that does not fit; only the very first may be shortened. */
export function fitRetrievalSources<Source extends PromptSource>(
  sources: readonly Source[],
  budget: number,
): FittedSources<Source> & { shortened: 0 | 1 } {
  const kept: Source[] = []
  let used = 0
  for (const source of sources) {
    const overhead = promptSize(source.title) + LINE_OVERHEAD
    const need = overhead + promptSize(cutText(source.text, SOURCE_PROMPT_CAP))
    if (used + need <= budget) {
      used += need
      kept.push(source)
      continue
    }
    const room = budget - overhead - LINE_OVERHEAD
    if (kept.length || room < MIN_FITTED_PASSAGE) break
    const shortened = { ...source, text: cutToSize(source.text, room) + SHORTENED }
    return { kept: [shortened], dropped: sources.length - 1, shortened: 1 }
  }
  return { kept, dropped: sources.length - kept.length, shortened: 0 }
}

/** For questions about the workspace, whose sources stand in blocks. */
export function fitGroundingSources<Source extends PromptSource>(sources: readonly Source[], budget: number): FittedSources<Source> {
  const kept: Source[] = []
  let used = 0
  for (const source of sources) {
    const cost = promptSize(groundingBlock(source, kept.length)) + BLOCK_OVERHEAD
    if (used + cost > budget) {
      if (kept.length) break
      const room = Math.max(LEAST_FIRST_BLOCK, promptSize(source.text) - (cost - budget))
      return { kept: [{ ...source, text: cutToSize(source.text, room) }], dropped: sources.length - 1 }
    }
    used += cost
    kept.push(source)
  }
  return { kept, dropped: sources.length - kept.length }
}

/** `note` goes behind the last source. */
export function fitAskSources<Source extends PromptSource>(
  sources: readonly Source[],
  fixedChars: number,
): { kept: Source[]; note: string } {
  const budget = localRetrievalBudgetFor('chat', fixedChars)
  if (budget === null) return { kept: [...sources], note: '' }
  const { kept, dropped } = fitGroundingSources(sources, budget)
  const found = dropped === 1 ? 'document was' : 'documents were'
  const note = `\n\n(${dropped} further matching ${found} found but did not fit; say so if the answer may be incomplete.)`
  return { kept, note: dropped ? note : '' }
}

export interface SharePart {
  /** What the part would take whole. */
  size: number
  weight: number
}
/** Divides room by weight; what a part does not need goes to the others. */
export function fairShares(parts: readonly SharePart[], budget: number): number[] {
  const shares = parts.map(() => 0)
  let left = Math.max(0, Math.floor(budget))
  let active = parts.map((part, at) => ({ ...part, at })).filter(({ size, weight }) => size > 0 && weight > 0)
  while (active.length && left > 0) {
    const weights = active.reduce((sum, { weight }) => sum + weight, 0)
    const room = left
    const shareOf = ({ weight }: SharePart) => (room * weight) / weights
    const satisfied = active.filter((part) => part.size <= shareOf(part))
    if (!satisfied.length) {
      for (const part of active) shares[part.at] = Math.floor(shareOf(part))
      break
    }
    for (const { at, size } of satisfied) {
      shares[at] = size
      left -= size
    }
    active = active.filter((part) => !satisfied.includes(part))
  }
  return shares
}
