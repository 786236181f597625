import { useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import styles from './calendar.module.css'
import type { CalendarFilter } from './filter.ts'

const SOURCES = [
  ['task', 'Due dates'],
  ['block', 'Time blocks'],
  ['external', 'Subscribed'],
] as const
const STATUSES = [
  { value: 'open', label: 'open only' },
  { value: 'done', label: 'done only' },
  { value: 'all', label: 'any status' },
] as const

interface Props {
  takesKeys: boolean
  filter: CalendarFilter
  onChange(filter: CalendarFilter): void
  onDone(): void
}
export function CalendarFilterEditor({ takesKeys, filter, onChange, onDone }: Props) {
  const [typed, setTyped] = useState<Partial<Record<'match' | 'exclude' | 'assignees', string>>>({})
  const put = (change: Partial<CalendarFilter>) => onChange({ ...filter, ...change })
  const terms = (key: 'match' | 'exclude' | 'assignees') => ({
    value: typed[key] ?? filter[key].join(', '),
    onChange(text: string) {
      setTyped({ ...typed, [key]: text })
      put({ [key]: text.split(',').flatMap((term) => term.trim() || []) })
    },
  })
  return (
    <div className={styles.editor}>
      <div className={styles.pair}>
        <Segmented
          label="Which entries"
          value={filter.scope}
          options={[
            { value: 'desk', label: 'This desk' },
            { value: 'all', label: 'Everywhere' },
          ]}
          onChange={(scope) => put({ scope })}
        />
        <Button small onClick={onDone}>
          Done
        </Button>
      </div>
      <div className={styles.pair}>
        {SOURCES.map(([source, label]) => (
          <Check
            key={source}
            label={label}
            checked={filter.sources[source] !== false}
            onChange={(on) => put({ sources: { ...filter.sources, [source]: on } })}
          />
        ))}
      </div>
      <TextField aria-label="About" autoFocus={takesKeys} placeholder="About… ridge st, auction (commas mean “or”)" {...terms('match')} />
      <TextField aria-label="But not" placeholder="But not… draft, internal" {...terms('exclude')} />
      <SelectField
        label="Tasks"
        value={filter.taskStatus}
        options={[...STATUSES]}
        onChange={(status) => put({ taskStatus: status as CalendarFilter['taskStatus'] })}
      />
      <TextField label="For" placeholder="anyone" {...terms('assignees')} />
    </div>
  )
}
