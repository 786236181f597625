// What every turn of a conversation begins with: the instructions, and facts about the user's work.
import type { ChatMode, ChatTurnMessage } from '../../../shared/assistant/types.ts'
import { type OpenDesk, openDeskIndex } from './deskIndex.ts'
import { factBlocks } from './facts.ts'
import { chatInstructions, smallChatInstructions } from './instructions.ts'
import { localPromptWindowFor } from './localWindow.ts'
import { promptSize } from './promptSize.ts'

export interface ChatSystemPrompt {
  /** The same for everybody, so that it stays cached. */
  instructions: string
  extras: string
  /** The open desk, or nothing. */
  desk: string
  /** Extras and desk. */
  context: string
}
const LISTED_ACTIONS = 8
const MOST_INSTRUCTIONS = 0.55

export const joinContext = (extras: string, desk: string): string => (desk ? `${extras}\n\n${desk}` : extras)

/** The whole instructions, unless they would fill most of what this device can read. */
function instructionsFor(supportsQuestions: boolean, mode: ChatMode): string {
  const whole = chatInstructions(supportsQuestions, mode)
  const window = localPromptWindowFor('chat', 1)
  return window && promptSize(whole) > window.chars * MOST_INSTRUCTIONS ? smallChatInstructions(mode) : whole
}

export async function buildSystemPrompt(
  taskId: string | null,
  supportsQuestions: boolean,
  includeMemory: boolean,
  mode: ChatMode,
  { whole }: OpenDesk = openDeskIndex(taskId),
): Promise<ChatSystemPrompt> {
  const desk = whole.text
  const extras = await factBlocks(includeMemory)
  return { instructions: instructionsFor(supportsQuestions, mode), extras, desk, context: joinContext(extras, desk) }
}

/** An earlier turn as the model reads it: with what it asked and which actions it emitted. */
export function withPriorActions({ role, content, actions = [], question }: ChatTurnMessage): string {
  if (role === 'user') return content
  const listed = actions.slice(0, LISTED_ACTIONS).map(({ kind, label }) => (label ? `${kind} (${label})` : kind))
  const more = actions.length > LISTED_ACTIONS ? `, +${actions.length - LISTED_ACTIONS} more` : ''
  return [
    content,
    question ? `[question asked this turn: ${question.prompt} Options: ${question.options.join(' | ')}]` : '',
    listed.length ? `[actions emitted this turn: ${listed.join(', ')}${more}]` : '',
  ]
    .filter((part) => part.trim())
    .join('\n\n')
}
