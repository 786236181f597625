// The parts of an answer in the order in which they are shown.
import type { ChatProposal, ChatUiBlock, CitedSource } from '../../../../shared/assistant/types.ts'
import { citedNumbers } from './citations.ts'

export type ReplyBlock =
  | { type: 'text'; markdown: string }
  | { type: 'sources'; sources: readonly CitedSource[] }
  | { type: 'ui'; block: ChatUiBlock }
  | { type: 'actions'; proposals: readonly ChatProposal[] }

export function buildReplyBlocks(
  message: { content: string },
  proposals: readonly ChatProposal[] = [],
  sources: readonly CitedSource[] = [],
  uiBlocks: readonly ChatUiBlock[] = [],
): ReplyBlock[] {
  const markdown = message.content.trim()
  // In code a number in brackets is code.
  const numbers = citedNumbers(markdown.replace(/```[\s\S]*?(?:```|$)|`[^`\n]*`/g, ''))
  const cited = sources.filter(({ n }) => numbers.has(String(n)))
  return [
    ...(markdown ? [{ type: 'text', markdown } as const] : []),
    ...(cited.length ? [{ type: 'sources', sources: cited } as const] : []),
    ...uiBlocks.map((block) => ({ type: 'ui', block }) as const),
    ...(proposals.length ? [{ type: 'actions', proposals } as const] : []),
  ]
}
