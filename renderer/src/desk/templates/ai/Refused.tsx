// Why no proposal came, and the way to mend it when only a key is missing.
import { openSettings } from '../../../lib/catalogue/settingsSections.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import styles from './ai.module.css'
import type { Refusal } from './answers.ts'

export const Refused = ({ refusal: { error, needsKey } }: { refusal: Refusal }) => (
  <div className={styles.refused} role="alert">
    <p>{needsKey ? 'Open Settings → AI · API keys and paste your Anthropic API key. No restart needed.' : error}</p>
    {needsKey && (
      <Button small icon="key" onClick={() => openSettings('ai')}>
        Open AI settings
      </Button>
    )}
  </div>
)
