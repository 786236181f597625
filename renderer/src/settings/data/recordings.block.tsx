// How long the sound of recorded meetings stays on this computer.
import { useEffect, useState } from 'react'
import type { AudioRetention } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import { SelectField } from '../../lib/kit/Field.tsx'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, SettingRow } from '../panel/pieces.tsx'

const CHOICES: readonly { value: AudioRetention; label: string }[] = [
  { value: '0', label: 'Until the next start' },
  { value: '7', label: '7 days' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: 'keep', label: 'For ever' },
]

function MeetingRecordings() {
  const [chosen, setChosen] = useState<AudioRetention | null>(null)
  const [error, setError] = useState(false)
  useEffect(() => {
    api.meetings.getAudioRetention().then(setChosen, () => {})
  }, [])
  if (!chosen) return null
  const choose = async (value: string) => {
    const wanted = CHOICES.find((choice) => choice.value === value)?.value ?? chosen
    setError(false)
    setChosen(wanted)
    await api.meetings.setAudioRetention(wanted).catch(() => {
      setChosen(chosen)
      setError(true)
    })
  }
  return (
    <Group title="Recorded meetings" testId="meeting-recordings">
      <SettingRow
        label="Keep recordings"
        description="They stay on this computer. Transcripts and notes are kept, and so is a recording that you have marked to keep."
      >
        <SelectField aria-label="Keep recordings" value={chosen} options={CHOICES} onChange={(value) => void choose(value)} />
      </SettingRow>
      {error && <Note tone="bad">This could not be saved. Try again.</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'data', order: 20, component: MeetingRecordings }
