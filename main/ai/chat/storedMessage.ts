// What a message of a stored conversation carries beside its text. The rows of older releases, of other devices and of the window
// are read here alone: what cannot be shown or applied is dropped.
import { validateChatUiBlocks } from '../../../shared/assistant/blocks.ts'
import { isActionKind } from '../../../shared/assistant/kinds.ts'
import type { ChatProposal } from '../../../shared/assistant/proposals.ts'
import { validateChatQuestion } from '../../../shared/assistant/questions.ts'
import { ACTION_READERS } from '../../../shared/assistant/readActions.ts'
import type {
  ActionLine,
  AppliedProposal,
  ChatContext,
  CitedSource,
  MentionRef,
  MentionReport,
  PoolTiming,
  ProposalTarget,
  SearchedPlaces,
  StoredChatMessage,
  TurnTrace,
} from '../../../shared/assistant/types.ts'
import { isObject } from '../../../shared/records/common.ts'
import { normalizeStoredGrounding } from './storedGrounding.ts'

type Raw = Readonly<Record<string, unknown>>

const objects = (value: unknown): Raw[] => (Array.isArray(value) ? value.filter(isObject) : [])
const isText = (value: unknown): value is string => typeof value === 'string'
const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== ''
const textOr = (value: unknown, otherwise = ''): string => (isText(value) ? value : otherwise)
const numberOrNull = (value: unknown): number | null => (typeof value === 'number' && Number.isFinite(value) ? value : null)

/** Stored as it was proposed, so the reader of model replies takes it once more. A page is kept as the document that it became. */
function readProposal(value: Raw): ChatProposal[] {
  const { id, kind, reason, title, content, deskId } = value
  if (!isFilled(id) || !isText(kind) || !isActionKind(kind)) return []
  const why = isText(reason) && { reason }
  if (kind === 'create-page') {
    return isFilled(title) && isFilled(content) ? [{ id, kind, title, content, ...(isFilled(deskId) && { deskId }), ...why }] : []
  }
  const fields = ACTION_READERS[kind](value)
  // The reader of a kind gives that kind's fields, which the compiler does not follow through the lookup.
  return fields ? [{ id, kind, ...fields, ...why } as ChatProposal] : []
}

const TARGETS = ['task', 'document', 'widget'] as const
function readTarget(value: unknown): ProposalTarget | null {
  const { kind, id, label } = isObject(value) ? value : {}
  const known = TARGETS.find((name) => name === kind)
  return known && isFilled(id) ? { kind: known, id, label: textOr(label) } : null
}
export function readApplied(value: unknown): Record<string, AppliedProposal> {
  const applied = Object.entries(isObject(value) ? value : {}).flatMap(([id, record]) => {
    if (!isObject(record)) return []
    const { message, target, appliedAt, createdId } = record
    const own: AppliedProposal = {
      message: textOr(message),
      target: readTarget(target),
      appliedAt: numberOrNull(appliedAt) ?? 0,
      ...(isFilled(createdId) && { createdId }),
    }
    return [[id, own] as const]
  })
  return Object.fromEntries(applied)
}

function readSource({ n, docId, title, docType, snippet }: Raw): CitedSource[] {
  const number = numberOrNull(n)
  return number !== null && isFilled(docId)
    ? [{ n: number, docId, title: textOr(title), docType: textOr(docType), snippet: textOr(snippet) }]
    : []
}
const readMention = ({ kind, id, title, taskId }: Raw): MentionRef[] =>
  isFilled(kind) && isFilled(id) ? [{ kind, id, title: textOr(title), taskId: isFilled(taskId) ? taskId : null }] : []

const readReport = (value: Raw): MentionReport[] =>
  readMention(value).map(({ kind, id, title }) => ({
    kind,
    id,
    title,
    resolved: value.resolved === true,
    chars: numberOrNull(value.chars) ?? 0,
    truncated: value.truncated === true,
    reason: isText(value.reason) ? value.reason : null,
  }))
function readLine({ index, kind, label }: Raw): ActionLine[] {
  return isText(kind) && isText(label) ? [{ index: numberOrNull(index) ?? 0, kind, label }] : []
}
const readTiming = ({ name, ms, cappedAt }: Raw): PoolTiming[] =>
  isText(name) && typeof ms === 'number' ? [{ name, ms, ...(typeof cappedAt === 'number' && { cappedAt }) }] : []
function readSearched(value: unknown): SearchedPlaces | null {
  if (!isObject(value)) return null
  return { workspace: value.workspace === true, web: value.web === true, ...(isFilled(value.query) && { query: value.query }) }
}

const STATUSES = ['running', 'done', 'error'] as const
function readTrace(value: unknown): TurnTrace | null {
  if (!isObject(value)) return null
  const startedAt = numberOrNull(value.startedAt)
  if (startedAt === null) return null
  return {
    status: STATUSES.find((status) => status === value.status) ?? 'done',
    startedAt,
    retrievedAt: numberOrNull(value.retrievedAt),
    retrievalMs: numberOrNull(value.retrievalMs),
    repliedAt: numberOrNull(value.repliedAt),
    completedAt: numberOrNull(value.completedAt),
    mentions: objects(value.mentions).flatMap(readReport),
    sources: objects(value.sources).flatMap(readSource),
    semantic: typeof value.semantic === 'boolean' ? value.semantic : null,
    semanticCoverage: numberOrNull(value.semanticCoverage),
    searched: readSearched(value.searched),
    poolTimings: Array.isArray(value.poolTimings) ? objects(value.poolTimings).flatMap(readTiming) : null,
    tools: objects(value.tools).flatMap(readLine),
    activity: isObject(value.activity) ? (readLine(value.activity)[0] ?? null) : null,
    error: isText(value.error) ? value.error : null,
  }
}

export function readContext(value: unknown): ChatContext | null {
  if (!isObject(value) || !isFilled(value.kind)) return null
  const { kind, label, title, icon, key } = value
  return {
    kind,
    label: textOr(label),
    ...(isText(title) && { title }),
    ...(isText(icon) && { icon }),
    ...(isText(key) && { key }),
  }
}

export type MessageParts = Omit<StoredChatMessage, 'id' | 'role' | 'content' | 'ts'>

export const readMessageParts = (value: Readonly<Record<keyof MessageParts, unknown>>): MessageParts => ({
  proposals: objects(value.proposals).flatMap(readProposal),
  applied: readApplied(value.applied),
  sources: objects(value.sources).flatMap(readSource),
  question: validateChatQuestion(value.question),
  trace: readTrace(value.trace),
  mentions: objects(value.mentions).flatMap(readMention),
  blocks: validateChatUiBlocks(value.blocks),
  grounding: normalizeStoredGrounding(value.grounding),
})
