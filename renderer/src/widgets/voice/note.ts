// What a voice note keeps in its widget.

import { isActionKind } from '../../../../shared/assistant/kinds.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { REWRITE_MODES, type RewriteMode } from '../../../../shared/meetings/transcription.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export type CaptureMode = 'audio' | 'video'
export interface VoiceNote {
  /** The recording in Files. */
  fileId: string | null
  captureMode: CaptureMode
  transcript: string
  language: string | null
  durationSec: number | null
  mode: RewriteMode
  /** The transcript as rewritten in `mode`. */
  processedText: string
  proposals: ChatProposal[]
}

export const EMPTY_NOTE: VoiceNote = {
  fileId: null,
  captureMode: 'audio',
  transcript: '',
  language: null,
  durationSec: null,
  mode: 'summary',
  processedText: '',
  proposals: [],
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const isProposal = (value: unknown): value is ChatProposal =>
  isObject(value) && typeof value.id === 'string' && typeof value.kind === 'string' && isActionKind(value.kind)

export function readNote(content: string): VoiceNote {
  const stored = parseJson(content)
  if (!isObject(stored)) return EMPTY_NOTE
  return {
    fileId: textOf(stored.fileId) || null,
    captureMode: stored.captureMode === 'video' ? 'video' : 'audio',
    transcript: textOf(stored.transcript),
    language: textOf(stored.language) || null,
    durationSec: typeof stored.durationSec === 'number' ? stored.durationSec : null,
    mode: REWRITE_MODES.find((mode) => mode === stored.mode) ?? EMPTY_NOTE.mode,
    processedText: textOf(stored.processedText),
    proposals: Array.isArray(stored.proposals) ? stored.proposals.filter(isProposal) : [],
  }
}

export const noteText = ({ processedText, transcript }: VoiceNote): string => processedText || transcript

/** What is added to a widget that has words already. */
export function appended(content: string, text: string, mode: RewriteMode, now = new Date()): string {
  return `${content.trim() ? `${content}\n\n` : ''}--- Voice note (${mode}) · ${now.toLocaleString()} ---\n${text}`
}
