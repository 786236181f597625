// The model on this device, and where each feature runs.
import { useState } from 'react'
import { useAiStatusStore, useLocalAiStatusStore } from '../../aiRuntime/index.ts'
import { api } from '../../lib/api/index.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Note } from '../panel/pieces.tsx'
import styles from './Ai.module.css'
import { FeatureRoutes } from './FeatureRoutes.tsx'
import { OnDeviceModel } from './OnDeviceModel.tsx'
import type { Guard } from './TierCard.tsx'
import { errorText } from './words.ts'

function OnDeviceSettings() {
  const status = useLocalAiStatusStore((state) => state.status)
  const mode = useAiStatusStore((state) => state.status?.mode)
  const [busy, setBusy] = useState(false)
  const [note, setNote] = useState<{ text: string; tone?: 'bad' } | null>(null)

  /** One change at a time; what came of it stands below. */
  const guard: Guard = async (action, done) => {
    setBusy(true)
    setNote(null)
    try {
      const answer = await action()
      if (!answer.ok) setNote({ text: answer.error || 'Something went wrong.', tone: 'bad' })
      else if (done) setNote({ text: done })
    } catch (error) {
      setNote({ text: errorText(error), tone: 'bad' })
    } finally {
      setBusy(false)
      void useLocalAiStatusStore.getState().sync()
    }
  }
  if (!status) return null
  return (
    <>
      <details className={styles.fold} open={mode === 'local'} data-testid="on-device-ai">
        <summary>Local on this device</summary>
        <div className={styles.folded}>
          <OnDeviceModel {...{ status, busy, guard }} />
        </div>
      </details>
      <details className={styles.fold} data-testid="ai-features">
        <summary>Feature by feature</summary>
        <div className={styles.folded}>
          <FeatureRoutes
            {...{ status, busy }}
            setRoute={(feature, route) => void guard(() => api.localAi.setFeatureRoute(feature, route))}
          />
        </div>
      </details>
      {note && <Note tone={note.tone}>{note.text}</Note>}
    </>
  )
}

export const block: SettingsBlock = { section: 'ai', order: 15, component: OnDeviceSettings }
