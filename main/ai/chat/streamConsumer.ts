// Turns the raw text of a reply, as it streams, into what the user can watch: prose, a question, and lines about actions.
import { StreamingEnvelopeScanner } from '../../../shared/assistant/envelopeScanner.ts'
import { validateChatQuestion } from '../../../shared/assistant/questions.ts'
import type { ActionLine, ChatQuestion } from '../../../shared/assistant/types.ts'
import { describeAction, describeActivity } from './describeAction.ts'

export interface ChatStreamSinks {
  onReply(text: string): void
  onTool(line: ActionLine): void
  /** The whole prose so far, each time that it has grown. */
  onReplyDelta?(text: string): void
  onQuestion?(question: ChatQuestion): void
  onActivity?(line: ActionLine): void
}
export interface ChatStreamConsumer {
  push(piece: string): void
  text(): string
  replyEmitted(): boolean
  toolCount(): number
}

export function createChatStreamConsumer(sinks: ChatStreamSinks): ChatStreamConsumer {
  const scanner = new StreamingEnvelopeScanner()
  let replyEmitted = false
  let questionArrived = false
  let activities = 0
  let tools = 0
  let told = 0

  function readReply(): void {
    const reply = scanner.extractReply()
    if (reply !== null) {
      replyEmitted = true
      sinks.onReply(reply)
    } else if (scanner.replyLength > told) {
      told = scanner.replyLength
      sinks.onReplyDelta?.(scanner.peekReply() ?? '')
    }
  }
  return {
    push(piece) {
      scanner.push(piece)
      for (let kind = scanner.nextKind(); kind; kind = scanner.nextKind()) {
        sinks.onActivity?.({ index: activities++, kind, label: describeActivity(kind) })
      }
      if (!replyEmitted) readReply()
      const question = questionArrived ? null : scanner.extractObjectField('question')
      if (question) {
        questionArrived = true
        const valid = validateChatQuestion(question)
        if (valid) sinks.onQuestion?.(valid)
      }
      for (let item = scanner.nextItem(); item; item = scanner.nextItem()) {
        const line = describeAction(item)
        if (line) sinks.onTool({ index: tools++, ...line })
      }
    },
    text: () => scanner.fullText(),
    replyEmitted: () => replyEmitted,
    toolCount: () => tools,
  }
}
