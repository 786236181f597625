// How the user speaks to the assistant, and whether it answers aloud.
import { useEffect, useState } from 'react'
import type { VoiceCommandPrefs } from '../../../../bridge/families/voiceCommand.ts'
import { shortcutLabel } from '../../../../shared/commands.ts'
import { changeVoicePrefs, fetchVoicePrefs } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Rows, SliderRow, ToggleRow } from '../panel/pieces.tsx'

const seconds = (ms: number) => `${ms / 1000} s`

function VoiceKeySettings() {
  const [prefs, setPrefs] = useState<VoiceCommandPrefs | null>(null)
  useEffect(() => void fetchVoicePrefs().then(setPrefs), [])
  if (!prefs) return null
  const change = (patch: Partial<VoiceCommandPrefs>) => {
    setPrefs({ ...prefs, ...patch })
    void changeVoicePrefs(patch).then(setPrefs)
  }
  const keys = shortcutLabel(['mod', 'shift', 'space'], api.platform)
  const endsByItself = prefs.commandMode === 'click-toggle'
  return (
    <Group title="Speaking to Ombrix" text={`${keys} listens, in any field or for the assistant.`} testId="voice-keys">
      <Rows>
        <ToggleRow
          label="Press once instead of holding the keys"
          description="It ends when you have stopped speaking, or when you press the keys again."
          checked={endsByItself}
          onChange={(on) => change({ commandMode: on ? 'click-toggle' : 'press-hold' })}
        />
        {endsByItself && (
          <SliderRow
            label="Silence that ends it"
            value={prefs.autoStopSilenceMs}
            min={1000}
            max={30_000}
            step={500}
            format={seconds}
            onChange={(autoStopSilenceMs) => change({ autoStopSilenceMs })}
          />
        )}
        <ToggleRow
          label="Read answers aloud"
          description="Only to questions that you have spoken."
          checked={prefs.voiceback}
          onChange={(voiceback) => change({ voiceback })}
        />
      </Rows>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'ai', order: 51, component: VoiceKeySettings }
