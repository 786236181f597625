// What AI has cost here, and the user's own keys.
import { useEffect, useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { keychain, thisComputer } from '../../lib/computerWords.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Rows } from '../panel/pieces.tsx'
import styles from './Ai.module.css'
import { ApiKeyRow } from './ApiKeyRow.tsx'
import { KEY_SERVICES, type KeyService } from './keys.ts'
import { tokenCount } from './words.ts'

interface Usage {
  aiCalls: number
  aiInputTokens: number
  aiOutputTokens: number
  aiEstCostUsd: number
}
const figures = ['aiCalls', 'aiInputTokens', 'aiOutputTokens', 'aiEstCostUsd'] as const
const isUsage = (value: unknown): value is Usage => isObject(value) && figures.every((name) => typeof value[name] === 'number')

function UsageSummary() {
  const [usage, setUsage] = useState<Usage | null>(null)
  useEffect(() => {
    api.ai.collectTelemetry().then(
      (found) => isUsage(found) && setUsage(found),
      () => {},
    )
  }, [])
  if (!usage?.aiCalls) return null
  return (
    <div className={styles.usage}>
      <span>AI usage on this device</span>
      <span>~${usage.aiEstCostUsd.toFixed(2)} est.</span>
      <p className={styles.small}>
        {usage.aiCalls} calls · {tokenCount(usage.aiInputTokens)} in / {tokenCount(usage.aiOutputTokens)} out tokens · estimate at default
        rates, tokens are exact
      </p>
    </div>
  )
}

function KeySettings() {
  const [canStore, setCanStore] = useState(true)
  useEffect(() => {
    api.settings.encryptionAvailable().then(setCanStore, () => {})
  }, [])
  const row = (service: KeyService) => <ApiKeyRow key={service.id} service={service} canStore={canStore} />
  return (
    <Group title="API keys" testId="api-keys">
      <UsageSummary />
      <Note>
        Each key is encrypted with {keychain} and stored locally only. When you use your own key, prompts go direct from {thisComputer} to
        Anthropic / OpenAI.
      </Note>
      {!canStore && <Note tone="warn">⚠ System encryption isn't available — saving is disabled.</Note>}
      <Rows>{KEY_SERVICES.filter(({ isExtra }) => !isExtra).map(row)}</Rows>
      <details className={styles.fold} data-testid="other-api-keys">
        <summary>GIFs, photos and cut-outs</summary>
        <div className={styles.folded}>
          <Rows>{KEY_SERVICES.filter(({ isExtra }) => isExtra).map(row)}</Rows>
        </div>
      </details>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'ai', order: 20, component: KeySettings }
