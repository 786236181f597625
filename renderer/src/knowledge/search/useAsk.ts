// One written answer at a time. A newer question, or another word in the old one, makes a late answer worthless.
import { useCallback, useRef, useState } from 'react'
import type { WorkspaceAnswer } from '../../../../shared/assistant/workspaceAnswer.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import { LEAST_LETTERS } from './useSearch.ts'

export type AskState =
  | { kind: 'idle' | 'asking' | 'nokey' }
  | { kind: 'error'; message: string }
  | { kind: 'answered'; answer: Extract<WorkspaceAnswer, { ok: true }> }

const FAILED = 'Could not answer that right now.'

function stateOf(answer: WorkspaceAnswer): AskState {
  if (answer.ok) return { kind: 'answered', answer }
  return answer.needsApiKey ? { kind: 'nokey' } : { kind: 'error', message: answer.error || FAILED }
}

export function useAsk() {
  const [state, setState] = useState<AskState>({ kind: 'idle' })
  const current = useRef<AbortController>(null)
  const forget = useCallback(() => {
    current.current?.abort()
    setState({ kind: 'idle' })
  }, [])
  const ask = async (question: string) => {
    if (question.length < LEAST_LETTERS || state.kind === 'asking') return
    const own = new AbortController()
    current.current = own
    setState({ kind: 'asking' })
    const asked = stoppable(own.signal, () => api.workspace.ask(question))
    const next = await asked.then(stateOf, (): AskState => ({ kind: 'error', message: FAILED }))
    if (!own.signal.aborted) setState(next)
  }
  return { state, ask, forget }
}
