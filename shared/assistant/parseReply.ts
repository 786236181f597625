// The one reader of a model's reply: prose, a question, blocks and the actions it proposes.
import { isObject } from '../records/common.ts'
import { type ChatUiBlock, validateChatUiBlocks } from './blocks.ts'
import { ACTION_KINDS, type ActionKindEntry, isActionKind } from './kinds.ts'
import { extractJson, parseLoosely } from './looseJson.ts'
import { linksForPictures } from './pictures.ts'
import type { ChatProposal } from './proposals.ts'
import { type ChatQuestion, validateChatQuestion } from './questions.ts'
import { ACTION_READERS } from './readActions.ts'
import { salvageEnvelope } from './salvage.ts'

export interface ParsedChatReply {
  reply: string
  proposals: ChatProposal[]
  /** Actions that gave no proposal. */
  dropped: number
  /** The envelope was cut off. */
  truncated: boolean
  question?: ChatQuestion
  blocks?: ChatUiBlock[]
  /** The reply text itself was cut off. */
  replyCut?: true
}

export const makeProposalId = (prefix: string, index: number): string => `${prefix}-${Date.now().toString(36)}-${index}`

export function readProposal(action: unknown, makeId: (prefix: string) => string): ChatProposal | null {
  if (!isObject(action) || typeof action.kind !== 'string' || !isActionKind(action.kind)) return null
  const fields = ACTION_READERS[action.kind](linksForPictures(action))
  if (!fields) return null
  const { prefix, keepsId }: ActionKindEntry = ACTION_KINDS[action.kind]
  const id = keepsId && typeof action.id === 'string' && action.id.trim() ? action.id : makeId(prefix)
  const reason = typeof action.reason === 'string' && { reason: action.reason }
  // The reader of a kind gives that kind's fields, which the compiler does not follow through the lookup.
  return { id, kind: action.kind, ...fields, ...reason } as ChatProposal
}

const ENVELOPE_KEYS = ['reply', 'actions', 'question', 'blocks']
/** An object in the midst of prose is no envelope. */
const isEnvelope = (value: unknown): value is Record<string, unknown> =>
  isObject(value) && ENVELOPE_KEYS.some((key) => Object.hasOwn(value, key))

/** null when nothing usable can be read. */
export function parseChatJson(raw: string): ParsedChatReply | null {
  const json = extractJson(raw)
  const parsed = json === null ? undefined : parseLoosely(json)
  const salvaged = isEnvelope(parsed) ? null : salvageEnvelope(raw)
  const envelope = isEnvelope(parsed) ? parsed : salvaged && { ...salvaged }
  if (!envelope) return null

  const actions = Array.isArray(envelope.actions) ? envelope.actions : []
  let made = 0
  const taken = new Set<string>()
  const proposals = actions.flatMap((action) => {
    const proposal = readProposal(action, (prefix) => makeProposalId(prefix, made++))
    if (!proposal) return []
    // With one id for two, the second would seem to be done with the first.
    const own = taken.has(proposal.id) ? { ...proposal, id: makeProposalId(ACTION_KINDS[proposal.kind].prefix, made++) } : proposal
    taken.add(own.id)
    return own
  })
  const question = validateChatQuestion(envelope.question)
  const blocks = validateChatUiBlocks(envelope.blocks)
  return {
    reply: typeof envelope.reply === 'string' ? envelope.reply : '',
    proposals,
    dropped: actions.length - proposals.length,
    truncated: salvaged !== null && !salvaged.isWhole,
    ...(question && { question }),
    ...(blocks.length && { blocks }),
    ...(salvaged?.replyCut && { replyCut: true }),
  }
}
