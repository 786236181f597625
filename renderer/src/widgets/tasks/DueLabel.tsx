import { Chip } from '../../lib/kit/Chip.tsx'
import { dueChipFor } from './dates.ts'

const tones = { alert: 'bad', warning: 'warn', muted: undefined } as const

/** Only what is due today or late has a ground of its own; the rest are quiet words. */
export function DueLabel({ due, now, isDone, tip }: { due: number | null; now: number; isDone: boolean; tip?: string | null }) {
  const chip = dueChipFor(due, now)
  if (!chip) return null
  const isToday = chip.text === 'Today'
  const tone = isDone ? undefined : isToday ? 'warn' : tones[chip.tone]
  return (
    <span data-tip={tip ?? undefined} data-due={isDone ? 'muted' : chip.tone}>
      <Chip tone={tone} bare={isDone || chip.tone !== 'alert'}>
        {chip.text}
      </Chip>
    </span>
  )
}
