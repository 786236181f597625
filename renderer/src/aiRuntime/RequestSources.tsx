// What the user adds to a request to AI: things of their own, and what the web says. Nothing of it is sent that they did not choose.
import { useState } from 'react'
import type { ResearchOptions } from '../../../shared/ai/research.ts'
import { Check } from '../lib/kit/Check.tsx'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { RelatedThingsList } from './RelatedThingsList.tsx'
import styles from './RequestSources.module.css'

export interface ChosenSources {
  /** For the call; empty without a choice. */
  options: ResearchOptions
  added: ReadonlySet<string>
  toggle: (id: string) => void
  setResearch: (on: boolean) => void
}

export function useRequestSources(): ChosenSources {
  const [added, setAdded] = useState<ReadonlySet<string>>(new Set())
  const [research, setResearch] = useState(false)
  const taskId = useNodeStore(({ activeTaskId }) => activeTaskId)
  const toggle = (id: string) => {
    const next = new Set(added)
    if (!next.delete(id)) next.add(id)
    setAdded(next)
  }
  const attached = added.size ? { contextIds: [...added], ...(taskId && { taskId }) } : {}
  return { options: { ...attached, ...(research && { research }) }, added, toggle, setResearch }
}

export function RequestSources({ sources, prompt, disabled = false }: { sources: ChosenSources; prompt: string; disabled?: boolean }) {
  const taskId = useNodeStore(({ activeTaskId }) => activeTaskId)
  const { options, added, toggle, setResearch } = sources
  return (
    <div className={styles.sources}>
      <RelatedThingsList prompt={prompt} taskId={taskId} added={added} onToggle={toggle} disabled={disabled} />
      <Check
        label="Research the web"
        data-tip={options.research ? 'Searches the web and reads the top pages first' : 'Nothing is sent to a search engine'}
        checked={options.research === true}
        disabled={disabled}
        onChange={setResearch}
      />
    </div>
  )
}
