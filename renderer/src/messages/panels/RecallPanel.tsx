// What was new in a channel, and answers from what was written there.
import { type FormEvent, useState } from 'react'
import type { RecallAnswer } from '../../../../shared/service/messages.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'
import { goToMessage } from './goTo.ts'
import { PanelFrame, PanelRow } from './PanelFrame.tsx'
import styles from './panels.module.css'
import { useChatResult } from './useChatResult.ts'

const FAILED: RecallAnswer = { available: true, empty: false, answer: '', sources: [] }

export function recallSentence({ available, reason, empty, answer }: RecallAnswer, mode: 'catchup' | 'ask'): string | null {
  if (!available) {
    if (reason === 'no-key') return 'Recall needs the workspace AI key. An admin can add it under Channels, AI member.'
    return reason === 'no-org' ? 'Recall works in organisation channels, not personal DMs.' : 'Recall is unavailable right now.'
  }
  if (empty) return mode === 'catchup' ? 'Nothing new since you last read.' : 'Nothing to answer from.'
  return answer ? null : 'Could not generate that right now. Try again shortly.'
}

function Answer({ answer, mode, conversationId }: { answer: RecallAnswer; mode: 'catchup' | 'ask'; conversationId: string }) {
  const sentence = recallSentence(answer, mode)
  if (sentence) return <p>{sentence}</p>
  return (
    <>
      <p className={styles.answer}>{answer.answer}</p>
      {answer.sources.length > 0 && (
        <>
          <h4>Sources</h4>
          {answer.sources.map(({ ref, messageId, fromName, excerpt }) => (
            <PanelRow
              key={ref}
              title={`[${ref}] ${fromName}: ${excerpt}`}
              onClick={() => goToMessage(conversationId, { id: messageId, parentId: null })}
            />
          ))}
        </>
      )}
    </>
  )
}

export default function RecallPanel({ conversationId }: { conversationId: string }) {
  const { loaded } = useChatResult('askRecall', { conversationId, mode: 'catchup' })
  const [question, setQuestion, , spendQuestion] = useKeptWords(`recall ${conversationId}`, '')
  const [busy, setBusy] = useState(false)
  const [answer, setAnswer] = useState<RecallAnswer | null>(null)
  async function ask(event: FormEvent): Promise<void> {
    event.preventDefault()
    const { token } = useMessagingStore.getState()
    if (!token || busy || !question.trim()) return
    setBusy(true)
    spendQuestion()
    setAnswer((await chatResult(token, 'askRecall', { conversationId, mode: 'ask', question: question.trim() })) ?? FAILED)
    setBusy(false)
  }
  return (
    <PanelFrame title="Recall">
      <section>
        <h3>Since you last read</h3>
        {loaded.state === 'loading' && <p>Reading the channel…</p>}
        {loaded.state !== 'loading' && (
          <Answer answer={loaded.state === 'ready' ? loaded.result : FAILED} mode="catchup" conversationId={conversationId} />
        )}
      </section>
      <section>
        <h3>Ask this channel</h3>
        <form className={styles.ask} onSubmit={(event) => void ask(event)}>
          <TextField
            aria-label="Ask this channel"
            placeholder="e.g. what did we decide about the launch date?"
            value={question}
            onChange={setQuestion}
          />
          <Button type="submit" disabled={busy || !question.trim()}>
            {busy ? '…' : 'Ask'}
          </Button>
        </form>
        {answer && <Answer answer={answer} mode="ask" conversationId={conversationId} />}
      </section>
    </PanelFrame>
  )
}
