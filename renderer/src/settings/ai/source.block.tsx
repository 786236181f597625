// Where AI runs.
import { useEffect, useState } from 'react'
import { AI_FEATURE_COPY, AI_FEATURES } from '../../../../shared/ai/features.ts'
import type { LocalAiStatus } from '../../../../shared/ai/status.ts'
import type { AiMode } from '../../../../shared/records/settings.ts'
import { useAiStatusStore, useLocalAiStatusStore } from '../../aiRuntime/index.ts'
import { api } from '../../lib/api/index.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { gigabytes } from '../panel/format.ts'
import { Group, Note, Tile, Tiles } from '../panel/pieces.tsx'
import { hasModel, listed, ROUTE_PHRASES } from './words.ts'

function aboutThisDevice(status: LocalAiStatus | null): string {
  if (!status) return 'Offline, free of charge'
  const tier = status.tiers.find(({ id }) => id === status.activeTier)
  if (!tier) return 'No model for this device yet'
  if (tier.installed) return 'Offline, free of charge'
  return tier.offered ? `${gigabytes(tier.sizeBytes)} to download first` : 'This computer has too little memory'
}

function localNote(status: LocalAiStatus): string {
  const { effectiveRoutes, tiers } = status
  const elsewhere = AI_FEATURES.filter((feature) => effectiveRoutes[feature] && effectiveRoutes[feature] !== 'local').map(
    (feature) => `${AI_FEATURE_COPY[feature].label} (${ROUTE_PHRASES[effectiveRoutes[feature]]})`,
  )
  if (elsewhere.length) {
    const start = hasModel(status) ? 'AI runs on the on-device model below' : 'Nothing leaves this device without asking you'
    return `${start}, except ${listed(elsewhere)}, which send their requests there. Switch any of them back to this device under Feature by feature.`
  }
  // Without a model nothing runs here yet, whatever was chosen.
  if (!tiers.length)
    return 'There is no on-device model for this version, so AI needs one of your own keys below. Nothing is sent without it.'
  if (!hasModel(status))
    return 'AI runs on the on-device model below as soon as it is downloaded. Until then nothing is sent to any AI service without asking you.'
  return 'OmbrixAssist, OmbrixBrain and the other AI features run on the on-device model below. No prompt or content is sent to any AI service; a feature the on-device model is not good enough for asks before using cloud AI for that one request.'
}

function SourceSettings() {
  const mode = useAiStatusStore((state) => state.status?.mode)
  const status = useLocalAiStatusStore((state) => state.status)
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState('')
  useEffect(() => {
    void useAiStatusStore.getState().refresh()
    void useLocalAiStatusStore.getState().sync()
  }, [])

  async function choose(next: AiMode) {
    if (busy) return
    setBusy(true)
    setMessage('')
    try {
      await api.ai.setMode(next)
      await useAiStatusStore.getState().sync()
    } catch {
      setMessage('Could not change AI source. Restart OmbrixDesk and try again.')
    } finally {
      setBusy(false)
    }
  }
  const choices: [AiMode, string, string][] = [
    ['local', 'Local on this device', aboutThisDevice(status)],
    ['byok', 'Your Anthropic key', 'Direct to Anthropic (Claude)'],
    ['openai', 'Your OpenAI key', 'Direct to OpenAI'],
  ]
  return (
    <Group title="AI source" testId="ai-source">
      <Tiles label="AI source" columns={3}>
        {choices.map(([id, title, text]) => (
          <Tile
            key={id}
            {...{ title, text }}
            chosen={mode === id}
            disabled={busy || !mode}
            testId={`ai-source-${id}`}
            onChoose={() => void choose(id)}
          />
        ))}
      </Tiles>
      {mode === 'local' && status && <Note>{localNote(status)}</Note>}
      {mode === 'auto' && <Note>Nothing is chosen yet. Until then AI uses your own Anthropic key, once one is saved.</Note>}
      {mode === 'openai' && (
        <Note>
          AI requests go straight to OpenAI with your key (add it under API keys). To pick the models, or to send any feature back to the
          on-device model, open “Feature by feature” below.
        </Note>
      )}
      {message && <Note tone="bad">{message}</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'ai', order: 10, component: SourceSettings }
