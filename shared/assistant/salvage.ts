// What can be read of an envelope that was cut off or is no valid JSON.
import { StreamingEnvelopeScanner } from './envelopeScanner.ts'

export interface PartialEnvelope {
  reply: string
  actions: Record<string, unknown>[]
  question?: Record<string, unknown>
  /** The reply itself is missing its end. */
  replyCut?: true
  /** Only its form was wrong: nothing is missing. */
  isWhole: boolean
}

export function salvageEnvelope(text: string): PartialEnvelope | null {
  const scanner = new StreamingEnvelopeScanner()
  scanner.push(text)
  scanner.end()
  const reply = scanner.peekReply() ?? ''
  const question = scanner.extractObjectField('question')
  const actions: Record<string, unknown>[] = []
  for (let item = scanner.nextItem(); item; item = scanner.nextItem()) actions.push(item)
  if (!reply.trim() && !actions.length && !question) return null
  const isCut = reply !== '' && !scanner.replyClosed
  return { reply, actions, ...(question && { question }), ...(isCut && { replyCut: true }), isWhole: scanner.isWhole }
}
