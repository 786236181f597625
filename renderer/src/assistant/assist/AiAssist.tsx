// The preview of AI Assist: what is asked, what came of it, and what to do with that.
import { useRef, useState } from 'react'
import { AiRouteNote, RequestSources, useRequestSources } from '../../aiRuntime/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import type { TextToTransform } from '../../lib/services/assistant.ts'
import { layers } from '../../lib/view/overlay.ts'
import styles from './assist.module.css'
import { useAiAssistStore } from './assistStore.ts'

export default function AiAssist() {
  const request = useAiAssistStore((state) => state.request)
  const opened = useAiAssistStore((state) => state.opened)
  return request && <Preview key={opened} request={request} />
}

function Preview({ request }: { request: TextToTransform }) {
  const { status, result, error, ranAt, run, stop, close } = useAiAssistStore()
  // What was only proposed to ask is proposed again anyway.
  const [instruction, setInstruction, forgetInstruction] = useKeptWords(
    request.instruction ? null : `assist ${request.label}`,
    request.instruction,
  )
  const [problem, setProblem] = useState('')
  const isLoading = status === 'loading'
  const sources = useRequestSources()
  const ask = () => void run(instruction, sources.options)
  const end = () => {
    forgetInstruction()
    close()
  }
  const shown = useRef<HTMLDivElement>(null)

  async function apply() {
    if (result === null) return
    const { applyResult } = await import('./applyResult.ts')
    const refusal = await (request.apply ? request.apply(result) : applyResult(request, result)).catch(
      () => 'This could not be written. Nothing was changed.',
    )
    if (refusal) setProblem(refusal)
    else end()
  }
  const copy = () => {
    // biome-ignore lint/performance/useDomNodeTextContent: its paragraphs stay apart
    void navigator.clipboard.writeText((request.show && shown.current?.innerText) || (result ?? '')).catch(() => {})
    end()
  }
  return (
    <Dialog
      title={request.label}
      width={520}
      z={layers.overlay}
      testId="ai-assist"
      onClose={close}
      corner={<IconButton icon="close" label="Close" onClick={close} />}
      actions={
        <>
          <Button tone="plain" onClick={end}>
            Discard
          </Button>
          {status === 'ready' ? (
            <>
              <Button onClick={ask}>Regenerate</Button>
              <Button onClick={copy}>Copy</Button>
              {request.addToDesk ? (
                <Button
                  tone="primary"
                  onClick={() => {
                    request.addToDesk?.(result ?? '')
                    end()
                  }}
                >
                  Add to desk…
                </Button>
              ) : (
                <Button tone="primary" onClick={() => void apply()}>
                  Apply
                </Button>
              )}
            </>
          ) : (
            <Button tone="primary" disabled={isLoading || !instruction.trim()} onClick={ask}>
              {isLoading ? 'Working' : 'Run'}
            </Button>
          )}
        </>
      }
    >
      <label className={styles.field}>
        Instruction
        <textarea
          className="zv-field"
          rows={2}
          value={instruction}
          placeholder="Describe what you want done with the text"
          onChange={(event) => setInstruction(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
            event.preventDefault()
            if (!isLoading) ask()
          }}
        />
      </label>
      {request.takesSources && <RequestSources sources={sources} prompt={instruction} disabled={isLoading} />}
      {isLoading && (
        <div className={styles.working}>
          <SymbolIcon name="autorenew" size={18} />
          <p role="status">Working on it</p>
          <Button small onClick={stop}>
            Stop
          </Button>
        </div>
      )}
      {(error || problem) && (
        <p className={styles.problem} role="alert">
          {problem || error}
        </p>
      )}
      {status === 'ready' && request.text.trim() && (
        <section className={styles.field}>
          Before
          <div className={styles.before}>{request.text}</div>
        </section>
      )}
      {status === 'ready' && result !== null && (
        <section className={styles.field}>
          Result
          <div ref={shown} className={styles.result} data-formatted={request.show && ''} data-testid="ai-assist-result">
            {request.show ? request.show(result) : result}
          </div>
          <AiRouteNote feature="writing" since={ranAt} />
        </section>
      )}
    </Dialog>
  )
}
