// Decides for each turn whether the workspace and the web are searched at all.
import type { ChatMode } from '../../../shared/assistant/types.ts'

export interface TurnRetrieval {
  workspace: boolean
  web: boolean
  reason: 'chat-mode' | 'mentions' | 'seed' | 'question' | 'workspace-signals' | 'ideation'
}
const QUESTION =
  /\?\s*$|^(?:what|what['’]s|how|why|when|where|who|which|can|could|should|would|will|do|does|did|is|are|was|were)(?![\p{L}\p{N}_])/iu
const WORKSPACE_WORDS =
  /\b(?:my|our|we have|we use|we already|already have|existing|workspace|desks?|docs?|documents?|notes?|files?|tables?|widgets?|ombribrain|ombrixbrain|knowledge base)\b/i

/** Somebody who thinks aloud in discovery is not answered with search results. */
export function turnRetrieval({
  mode,
  text,
  isFirstUserTurn,
  hasMentions,
  webEnabled,
}: {
  mode: ChatMode
  text: string
  isFirstUserTurn: boolean
  hasMentions: boolean
  webEnabled: boolean
}): TurnRetrieval {
  const search = (reason: TurnRetrieval['reason']): TurnRetrieval => ({ workspace: true, web: webEnabled, reason })
  if (mode !== 'discovery') return search('chat-mode')
  if (hasMentions) return search('mentions')
  if (isFirstUserTurn) return search('seed')
  if (QUESTION.test(text.trim())) return search('question')
  if (WORKSPACE_WORDS.test(text)) return search('workspace-signals')
  return { workspace: false, web: false, reason: 'ideation' }
}
