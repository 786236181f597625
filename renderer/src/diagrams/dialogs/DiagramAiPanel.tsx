// A diagram from a description, beside the canvas.
import { useRef, useState } from 'react'
import { AiRouteNote, RequestSources, useRequestSources } from '../../aiRuntime/index.ts'
import { AiProgress, AiPrompt, useAiRequest, useDocumentAround } from '../../editorKit/index.ts'
import { undoKeys } from '../../lib/computerWords.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { aiGenerate } from '../actions/generate.ts'
import type { DiagramContext } from '../editor/context.ts'
import styles from './dialogs.module.css'
import { type InsertMode, InsertModePicker } from './InsertModePicker.tsx'

const DONE: Record<InsertMode, string> = {
  replace: `Diagram generated. Undo (${undoKeys}) restores the previous page.`,
  add: `Added to the page. Undo (${undoKeys}) removes it.`,
}

export function DiagramAiPanel({ context: { session, readOnly } }: { context: DiagramContext }) {
  const [prompt, setPrompt, , spendPrompt] = useKeptWords(`diagram for ${useDocumentAround()}`, '')
  const [mode, setMode] = useState<InsertMode>('replace')
  const [status, setStatus] = useState<string | null>(null)
  const request = useAiRequest()
  const sources = useRequestSources()
  const { busy, error, askedAt } = request
  const running = useRef<AbortController>(null)
  const run = async () => {
    const wanted = prompt.trim()
    if (busy || readOnly || !wanted) return
    setStatus(null)
    const own = new AbortController()
    running.current = own
    const isDone = await request.run(async () => {
      const fault = await aiGenerate(session, wanted, mode, own.signal, sources.options)
      if (fault) throw new Error(fault)
      return true
    })
    if (!isDone) return
    spendPrompt()
    setStatus(DONE[mode])
  }
  const stop = () => {
    running.current?.abort()
    request.stop()
  }
  return (
    <div className={styles.ai} data-testid="diagram-ai">
      <p>
        Describe a process, decision flow, system or structure. The model returns the steps and connections; OmbrixDiagrams lays them out.
      </p>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: keys typed here are not meant for the canvas */}
      <div onKeyDown={(event) => event.stopPropagation()}>
        <AiPrompt
          label="Description"
          placeholder="e.g. Customer onboarding from signup to first value, with an approval step"
          rows={4}
          value={prompt}
          onChange={setPrompt}
          onAsk={() => void run()}
        />
      </div>
      <RequestSources sources={sources} prompt={prompt} disabled={busy} />
      <InsertModePicker mode={mode} setMode={setMode} />
      <AiProgress busy={busy} error={error} onStop={stop} />
      {status && <p role="status">{status}</p>}
      <Button tone="primary" icon="auto_awesome" disabled={busy || readOnly || !prompt.trim()} onClick={() => void run()}>
        {busy ? 'Generating…' : 'Generate'}
      </Button>
      <AiRouteNote feature="office" since={askedAt} />
      <small>⌘/Ctrl+Enter to run. Undo ({undoKeys}) restores the previous page.</small>
    </div>
  )
}
