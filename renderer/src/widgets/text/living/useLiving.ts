// What a living page and a living doc have in common: a brief, the text written from it, and when.
import { useEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { type RegenerateWords, regenerate } from './regenerate.ts'

const SOON = 50

export function useLiving(widget: Pick<Widget, 'id' | 'livingQuery' | 'livingPaused'>, words: RegenerateWords) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  /** Counts what makes an answer under way worthless: another text has taken its place. */
  const turn = useRef(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const { id } = widget
  const update = (patch: Partial<Widget>) => useWidgetStore.getState().update(id, patch)

  const run = async () => {
    if (busy) return
    setBusy(true)
    setError('')
    const own = turn.current
    const answer = await regenerate(id, words)
    setBusy(false)
    if (own !== turn.current) return
    if (typeof answer === 'string') setError(answer)
    else await update({ content: answer.content, livingGeneratedAt: answer.generatedAt }).catch(() => setError(words.failed))
  }
  const latest = useRef(run)
  latest.current = run
  return {
    busy,
    error,
    regenerate: run,
    togglePause: () => update({ livingPaused: !widget.livingPaused }),
    async setQuery(text: string, more: Partial<Widget> = {}) {
      const livingQuery = text.trim()
      if (!livingQuery || livingQuery === widget.livingQuery) return
      await update({ ...more, livingQuery })
      timer.current = setTimeout(() => void latest.current(), SOON)
    },
    dropAnswer() {
      turn.current++
      setError('')
    },
  }
}
