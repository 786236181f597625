// A small mark beside a control that uses AI: it says which engine answers this feature now.
import { useEffect } from 'react'
import type { AiFeature } from '../../../shared/ai/features.ts'
import type { LocalAiStatus } from '../../../shared/ai/status.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { join } from '../lib/kit/join.ts'
import styles from './AiRouteNote.module.css'
import { useAnswerStore } from './answers.ts'
import { useLocalAiStatusStore } from './status.ts'

function engineOf(feature: AiFeature, { effectiveRoutes, cloudProviders }: LocalAiStatus): { icon: string; label: string } {
  const route = effectiveRoutes[feature]
  if (route === 'local') return { icon: 'computer', label: 'On this device' }
  const isOpenAI = route === 'openai' || feature === 'media'
  if (!cloudProviders[isOpenAI ? 'openai' : 'anthropic']) return { icon: 'key', label: 'No AI set up yet' }
  return { icon: 'cloud', label: isOpenAI ? 'OpenAI, with your key' : 'Anthropic, with your key' }
}

export interface AiMarkProps {
  feature: AiFeature
  /** Writes the engine out instead of telling it in the tooltip alone. */
  named?: boolean
  className?: string
}

export function AiMark({ feature, named, className }: AiMarkProps) {
  const status = useLocalAiStatusStore((state) => state.status)
  const last = useAnswerStore((state) => state.answers[feature]?.label)
  useEffect(() => void useLocalAiStatusStore.getState().refresh(), [])
  if (!status) return null
  const engine = engineOf(feature, status)
  const label = last ?? engine.label
  return (
    <span className={join(styles.mark, className)} data-tip={named ? undefined : `AI: ${label}`} data-testid={`ai-mark-${feature}`}>
      <SymbolIcon name={engine.icon} size={14} />
      {named ? label : <span className="visually-hidden">AI: {label}</span>}
    </span>
  )
}
