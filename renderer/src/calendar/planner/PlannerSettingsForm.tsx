// How days are planned.
import { durationLabel } from '../../../../shared/bookingText.ts'
import type { PlannerSettings } from '../../../../shared/planner/settings.ts'
import { Switch } from '../../lib/kit/Check.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import styles from './PlannerSettingsForm.module.css'
import { changePlannerSettings, usePlannerSettings } from './settings.ts'

type Minutes = Exclude<keyof PlannerSettings, 'inlineCreate'>
const LENGTHS: readonly { key: Minutes; label: string; values: readonly number[] }[] = [
  { key: 'defaultBlockMin', label: 'A block lasts', values: [15, 25, 30, 45, 60, 90] },
  { key: 'maxSessionMin', label: 'The longest sitting', values: [30, 45, 60, 90, 120, 180] },
  { key: 'gapMin', label: 'Room around every block', values: [0, 5, 10, 15, 20, 30] },
  { key: 'meetingBufferMin', label: 'Room around meetings', values: [0, 5, 10, 15, 20, 30, 45] },
  { key: 'maxDailyPlannedMin', label: 'Most planned in a day', values: [120, 180, 240, 300, 360, 420, 480, 600] },
]

const asTime = (minutes: number) => `${String(Math.floor(minutes / 60)).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}`
function asMinutes(time: string): number | null {
  const [hours, minutes] = time.split(':').map(Number)
  return hours === undefined || minutes === undefined || Number.isNaN(hours + minutes) ? null : hours * 60 + minutes
}

export function PlannerSettingsForm() {
  const settings = usePlannerSettings()
  const time = (key: 'dayStartMin' | 'dayEndMin', label: string) => (
    <TextField
      label={label}
      type="time"
      value={asTime(settings[key])}
      onChange={(text) => {
        const minutes = asMinutes(text)
        const next = { ...settings, ...(minutes !== null && { [key]: minutes }) }
        if (next.dayEndMin - next.dayStartMin >= 30) changePlannerSettings(next)
      }}
    />
  )
  return (
    <div className={styles.form}>
      <p>Proposals stay within these hours and keep this much room.</p>
      {time('dayStartMin', 'The day begins')}
      {time('dayEndMin', 'The day ends')}
      {LENGTHS.map(({ key, label, values }) => (
        <SelectField
          key={key}
          label={label}
          value={String(settings[key])}
          options={[...new Set([...values, settings[key]])]
            .sort((a, b) => a - b)
            .map((value) => ({ value: String(value), label: value ? durationLabel(value) : 'None' }))}
          onChange={(value) => changePlannerSettings({ [key]: Number(value) })}
        />
      ))}
      <Switch
        className={styles.wide}
        label="Drawing in a day books at once, without the dialog"
        checked={settings.inlineCreate}
        onChange={(inlineCreate) => changePlannerSettings({ inlineCreate })}
      />
    </div>
  )
}
