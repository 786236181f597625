// When something is booked: its day, its start and its length, and whether it comes again.
import { durationLabel } from '../../../../shared/bookingText.ts'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { lengthOptions, REPEATS } from './fields.ts'

export interface WhenValues {
  date: string
  time: string
  durationMin: number
}

/** Three fields for a row of the form. */
export function WhenFields({ date, time, durationMin, onChange }: WhenValues & { onChange: (change: Partial<WhenValues>) => void }) {
  const lengths = lengthOptions(durationMin).map((length) => ({ value: String(length), label: durationLabel(length) }))
  return (
    <>
      <TextField label="Day" type="date" value={date} onChange={(next) => onChange({ date: next })} />
      <TextField label="Start" type="time" value={time} onChange={(next) => onChange({ time: next })} />
      <SelectField
        label="Length"
        value={String(durationMin)}
        options={lengths}
        onChange={(next) => onChange({ durationMin: Number(next) })}
      />
    </>
  )
}

export const RepeatField = ({ value, onChange }: { value: string; onChange: (recurrence: string) => void }) => (
  <SelectField label="Repeat" value={value} options={REPEATS} onChange={onChange} />
)
