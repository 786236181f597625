// One written answer at a time. A newer question, or another word in the old one, makes a late answer worthless.
import { useCallback, useRef, useState } from 'react'
import type { WorkspaceAnswer } from '../../../../bridge/families/workspace.ts'
import { api } from '../../lib/api/index.ts'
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
  const count = useRef(0)
  const forget = useCallback(() => {
    count.current++
    setState({ kind: 'idle' })
  }, [])
  const ask = async (question: string) => {
    if (question.length < LEAST_LETTERS || state.kind === 'asking') return
    const own = ++count.current
    setState({ kind: 'asking' })
    const next = await api.workspace.ask(question).then(stateOf, (): AskState => ({ kind: 'error', message: FAILED }))
    if (own === count.current) setState(next)
  }
  return { state, ask, forget }
}
