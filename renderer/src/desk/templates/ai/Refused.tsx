// Why no proposal came, and the way to mend it when only a key is missing.
import { openSettings } from '../../../lib/catalogue/settingsSections.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import styles from './ai.module.css'
import type { Refusal } from './answers.ts'

export const Refused = ({ refusal: { error, needsKey } }: { refusal: Refusal }) => (
  <div className={styles.refused} role="alert">
    <p>{needsKey ? 'AI needs a key of your own. Paste it in Settings → AI; it works at once.' : error}</p>
    {needsKey && (
      <Button small icon="key" onClick={() => openSettings('ai')}>
        Open AI settings
      </Button>
    )}
  </div>
)
