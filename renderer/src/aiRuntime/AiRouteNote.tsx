// One quiet line under an AI button: where this feature's AI runs, and after an answer who gave it and what to check in it.
import { useEffect, useState } from 'react'
import type { AiFeature } from '../../../shared/ai/features.ts'
import type { LocalAiStatus } from '../../../shared/ai/status.ts'
import { openSettings } from '../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import styles from './AiRouteNote.module.css'
import { useAnswerStore } from './answers.ts'
import { useLocalAiStatusStore } from './status.ts'

function whereItRuns(feature: AiFeature, status: LocalAiStatus): { icon: string; text: string; settings?: string } {
  const route = status.effectiveRoutes[feature]
  if (route === 'local') {
    if (status.gates[feature].gate === 'cloud-only') return { icon: 'cloud_lock', text: 'Asks you before anything leaves this device.' }
    const isHere = status.tiers.some(({ id, installed }) => id === status.activeTier && installed)
    return isHere
      ? { icon: 'computer', text: 'Runs on this device.' }
      : { icon: 'computer', text: 'Runs on this device, once it has a model.', settings: 'Set it up in Settings' }
  }
  const provider = route === 'openai' || feature === 'media' ? 'openai' : 'anthropic'
  const name = provider === 'openai' ? 'OpenAI' : 'Anthropic'
  return status.cloudProviders[provider]
    ? { icon: 'cloud', text: `Runs at ${name} with your key.` }
    : { icon: 'key', text: `Needs your own ${name} key.`, settings: 'Add it in Settings' }
}

export interface AiRouteNoteProps {
  feature: AiFeature
  /** When the last request began, in milliseconds; 0 while there was none. Without it, the time this note appeared. */
  since?: number
}

export function AiRouteNote({ feature, since }: AiRouteNoteProps) {
  const status = useLocalAiStatusStore((state) => state.status)
  const last = useAnswerStore((state) => state.answers[feature])
  const [appeared] = useState(Date.now)
  useEffect(() => void useLocalAiStatusStore.getState().refresh(), [])

  const from = since ?? appeared
  const answer = last && from > 0 && last.at >= from ? last : null
  if (!status && !answer) return null
  const where = status && whereItRuns(feature, status)
  return (
    <div className={styles.note} role="status">
      <p>
        <SymbolIcon name={answer ? 'check' : (where?.icon ?? 'cloud')} size={14} />
        <span>{answer ? `Answered by ${answer.label}.` : where?.text}</span>
        {!answer && where?.settings && (
          <button type="button" onClick={() => openSettings('ai')}>
            {where.settings}
          </button>
        )}
      </p>
      {answer && answer.replaced.length > 0 && (
        <p>
          <SymbolIcon name="edit" size={14} />
          <span>Replaced by a placeholder, because nothing you gave says it: {answer.replaced.join(', ')}</span>
        </p>
      )}
      {answer && answer.toCheck.length > 0 && (
        <p>
          <SymbolIcon name="fact_check" size={14} />
          <span>Please check: {answer.toCheck.join(', ')}</span>
        </p>
      )}
    </div>
  )
}
