// A diagram from a description, beside the canvas.
import { useRef, useState } from 'react'
import { AiRouteNote } from '../../aiRuntime/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextArea } from '../../lib/kit/Field.tsx'
import { aiGenerate } from '../actions/generate.ts'
import type { DiagramContext } from '../editor/context.ts'
import styles from './dialogs.module.css'
import { type InsertMode, InsertModePicker } from './InsertModePicker.tsx'

const DONE: Record<InsertMode, string> = {
  replace: 'Diagram generated. Undo (⌘Z) restores the previous page.',
  add: 'Added to the page. Undo (⌘Z) removes it.',
}

export function DiagramAiPanel({ context: { session, readOnly } }: { context: DiagramContext }) {
  const [prompt, setPrompt] = useState('')
  const [mode, setMode] = useState<InsertMode>('replace')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [status, setStatus] = useState<string | null>(null)
  const [since, setSince] = useState(0)
  const isRunning = useRef(false)
  const run = async () => {
    const wanted = prompt.trim()
    if (isRunning.current || readOnly || !wanted) return
    isRunning.current = true
    setBusy(true)
    setError(null)
    setStatus(null)
    setSince(Date.now())
    try {
      const fault = await aiGenerate(session, wanted, mode)
      if (fault) setError(fault)
      else setStatus(DONE[mode])
    } catch (fault) {
      setError((fault instanceof Error && fault.message) || String(fault))
    }
    isRunning.current = false
    setBusy(false)
  }
  return (
    <div className={styles.ai} data-testid="diagram-ai">
      <p>
        Describe a process, decision flow, system or structure. The model returns the steps and connections; OmbrixDiagrams lays them out.
      </p>
      <TextArea
        rows={4}
        aria-label="Description"
        placeholder="e.g. Customer onboarding from signup to first value, with an approval step"
        value={prompt}
        onChange={setPrompt}
        onKeyDown={(event) => {
          event.stopPropagation()
          if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
          event.preventDefault()
          void run()
        }}
      />
      <InsertModePicker mode={mode} setMode={setMode} />
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {status && <p role="status">{status}</p>}
      <Button tone="primary" icon="auto_awesome" disabled={busy || readOnly || !prompt.trim()} onClick={() => void run()}>
        {busy ? 'Generating…' : 'Generate'}
      </Button>
      <AiRouteNote feature="office" since={since} />
      <small>⌘/Ctrl+Enter to run. Undo (⌘Z) restores the previous page.</small>
    </div>
  )
}
