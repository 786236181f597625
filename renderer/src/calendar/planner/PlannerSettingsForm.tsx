// How days are planned.
import { useState } from 'react'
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

type Edge = 'dayStartMin' | 'dayEndMin'
const MIDNIGHT = 24 * 60
const SHORTEST_DAY = 30

const asTime = (minutes: number) => `${String(Math.floor(minutes / 60) % 24).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}`
function asMinutes(time: string): number | null {
  const [hours, minutes] = time.split(':').map(Number)
  return hours === undefined || minutes === undefined || Number.isNaN(hours + minutes) ? null : hours * 60 + minutes
}

/** Whoever moves the whole day changes one time after the other: until both make a day, what was typed waits. */
function DayHours() {
  const settings = usePlannerSettings()
  const [typed, setTyped] = useState<Partial<Record<Edge, string>>>({})
  const [left, setLeft] = useState<Edge | null>(null)
  const change = (edge: Edge, text: string) => {
    const next = { ...typed, [edge]: text }
    const read = (one: Edge) => (next[one] === undefined ? settings[one] : asMinutes(next[one]))
    const dayStartMin = read('dayStartMin')
    const end = read('dayEndMin')
    const dayEndMin = end === 0 ? MIDNIGHT : end
    const isDay = dayStartMin !== null && dayEndMin !== null && dayEndMin - dayStartMin >= SHORTEST_DAY
    if (isDay) changePlannerSettings({ dayStartMin, dayEndMin })
    setTyped(isDay ? {} : next)
    setLeft(null)
  }
  const time = (edge: Edge, label: string) => (
    <TextField
      label={label}
      type="time"
      value={typed[edge] ?? asTime(settings[edge])}
      error={left === edge && typed[edge] !== undefined && 'Not kept yet: the day has to end half an hour after it begins, or later.'}
      onChange={(text) => change(edge, text)}
      onBlur={() => setLeft(edge)}
    />
  )
  return (
    <>
      {time('dayStartMin', 'The day begins')}
      {time('dayEndMin', 'The day ends')}
    </>
  )
}

export function PlannerSettingsForm() {
  const settings = usePlannerSettings()
  return (
    <div className={styles.form}>
      <p>Proposals stay within these hours and keep this much room.</p>
      <DayHours />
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
