// Where each AI feature runs, and the way to send it elsewhere.
import { AI_FEATURE_COPY, AI_FEATURES, type AiFeature } from '../../../../shared/ai/features.ts'
import type { LocalAiStatus } from '../../../../shared/ai/status.ts'
import { AI_ROUTES, type AiRoute, CONTENT_WRITING, PREFERRED_KEYS } from '../../../../shared/records/settings.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { percentage } from '../panel/format.ts'
import { Note, Rows, SettingRow } from '../panel/pieces.tsx'
import styles from './Ai.module.css'
import { OpenAiModelChoices } from './OpenAiModelChoices.tsx'
import { ROUTE_LABELS, SOURCE_PHRASES, whereNow } from './words.ts'

export interface RoutesProps {
  status: LocalAiStatus
  busy: boolean
  setRoute: (feature: AiFeature, route: AiRoute | null) => void
}

const writing = [
  { value: 'cloud-if-key', label: 'Use my own key when saved, else this device' },
  { value: 'local', label: 'Always this device' },
  { value: 'ask', label: 'Ask before using cloud AI' },
]
const preferred = [
  { value: 'anthropic', label: 'Anthropic' },
  { value: 'openai', label: 'OpenAI' },
]
const found = <T extends string>(list: readonly T[], value: string) => list.find((entry) => entry === value) ?? null
const quietly = (call: Promise<unknown>) => void call.catch((error) => console.error('[settings] not changed:', error))

export function FeatureRoutes({ status, busy, setRoute }: RoutesProps) {
  const { provider, cloudProviders, contentWriting, preferredKey } = status
  return (
    <>
      <Note>
        Where each feature runs right now, and how the on-device model scored against cloud AI in our tests of the app’s real prompts.
        OmbrixAssist, writing, OmbrixWrite / OmbrixCells / OmbrixDeck drafts and Build with AI use your own Anthropic or OpenAI key when one
        is saved, and run on this device otherwise.
      </Note>
      {provider === 'local' && (
        <SettingRow label="OmbrixAssist, writing and drafts:">
          <SelectField
            aria-label="OmbrixAssist, writing and drafts"
            value={contentWriting}
            options={writing}
            disabled={busy}
            onChange={(value) => quietly(api.localAi.setContentWriting(found(CONTENT_WRITING, value)))}
          />
        </SettingRow>
      )}
      {provider === 'local' && contentWriting === 'cloud-if-key' && cloudProviders.anthropic && cloudProviders.openai && (
        <SettingRow label="Prefer:">
          <SelectField
            aria-label="Preferred key"
            value={preferredKey}
            options={preferred}
            disabled={busy}
            onChange={(value) => quietly(api.localAi.setPreferredKey(found(PREFERRED_KEYS, value)))}
          />
        </SettingRow>
      )}
      <Rows>
        {AI_FEATURES.map((feature) => (
          <FeatureCard key={feature} {...{ feature, status, busy, setRoute }} />
        ))}
      </Rows>
      {/* Its list comes from OpenAI: where nothing runs there, nobody asks them. */}
      {cloudProviders.openai && Object.values(status.effectiveRoutes).includes('openai') && (
        <OpenAiModelChoices saved={status.openaiModels} busy={busy} />
      )}
    </>
  )
}

function FeatureCard({ feature, status, busy, setRoute }: RoutesProps & { feature: AiFeature }) {
  const { label, covers } = AI_FEATURE_COPY[feature]
  const { gate, localPassRate, cloudPassRate } = status.gates[feature]
  const chosen = status.featureRoutes[feature]
  const route = status.effectiveRoutes[feature]
  const { anthropic, openai } = status.cloudProviders
  const hasModel = status.tiers.length > 0
  const available: Record<AiRoute, boolean> = { local: hasModel, cloud: anthropic, anthropic, openai }
  const missing = (value: AiRoute) => (value === 'local' ? ' (no model yet)' : ' (no key saved)')
  const caution = {
    ok: '',
    labelled: ' · Works best with cloud AI; local results may be incomplete.',
    'cloud-only': ' · Not run on this device; you are asked before each request whether to use cloud AI instead.',
  }[gate]
  return (
    <div className={styles.feature} data-testid={`ai-feature-${feature}`}>
      <div>
        <h4>{label}</h4>
        <p className={styles.small}>{covers}</p>
        <p className={styles.small}>
          On this device: {percentage(localPassRate)} · cloud: {percentage(cloudPassRate)}
          {route === 'local' && caution}
        </p>
      </div>
      <div className={styles.end}>
        <SelectField
          aria-label={`Where ${label} runs`}
          value={chosen ?? ''}
          disabled={busy}
          options={[
            { value: '', label: `Default (${SOURCE_PHRASES[status.provider]})` },
            ...AI_ROUTES.map((value) => ({
              value,
              label: `${ROUTE_LABELS[value]}${available[value] ? '' : missing(value)}`,
              disabled: !available[value] && value !== chosen,
            })),
          ]}
          onChange={(value) => setRoute(feature, found(AI_ROUTES, value))}
        />
        <p className={styles.small}>Now: {whereNow(feature, status)}</p>
        {hasModel && route !== 'local' && feature !== 'media' && (
          <Button
            small
            tone="plain"
            disabled={busy}
            data-tip="Run this feature on this device until you switch it back"
            onClick={() => setRoute(feature, 'local')}
          >
            Test with local
          </Button>
        )}
        {chosen && (
          <Button small tone="plain" disabled={busy} onClick={() => setRoute(feature, null)}>
            Back to default
          </Button>
        )}
      </div>
    </div>
  )
}
