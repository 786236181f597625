import { useState } from 'react'
import type { InboxRules } from '../../../../shared/mailFilter.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import styles from './mail.module.css'

const SPANS = [
  { value: '', label: 'any time' },
  { value: '7', label: '7 days' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
]

interface Props {
  /** Somebody has just opened it, to type. */
  takesKeys: boolean
  rules: InboxRules
  onChange(rules: InboxRules): void
  onReset(): void
  onDone(): void
}
export function MailFilterEditor({ takesKeys, rules, onChange, onReset, onDone }: Props) {
  const [typed, setTyped] = useState<{ from?: string; subject?: string }>({})
  // The field keeps what is typed; what is stored has neither blanks nor empty terms.
  const terms = (field: 'from' | 'subject') => ({
    value: typed[field] ?? rules[field].join(', '),
    onChange: (text: string) => {
      setTyped({ ...typed, [field]: text })
      onChange({ ...rules, [field]: text.split(',').flatMap((term) => term.trim() || []) })
    },
  })
  return (
    <div className={styles.editor}>
      <TextField
        label="From"
        placeholder="maya, studio.example"
        hint="Name or address. Commas mean “or”."
        autoFocus={takesKeys}
        {...terms('from')}
      />
      <TextField label="Subject contains" placeholder="ridge st, settlement" hint="Commas mean “or”." {...terms('subject')} />
      <div className={styles.checks}>
        <Check label="Unread only" checked={rules.unreadOnly} onChange={(unreadOnly) => onChange({ ...rules, unreadOnly })} />
        <Check label="Flagged" checked={rules.flaggedOnly} onChange={(flaggedOnly) => onChange({ ...rules, flaggedOnly })} />
        <Check
          label="Has attachment"
          checked={rules.withAttachments}
          onChange={(withAttachments) => onChange({ ...rules, withAttachments })}
        />
      </div>
      <SelectField
        label="Last"
        value={rules.sinceDays ? String(rules.sinceDays) : ''}
        options={SPANS}
        onChange={(days) => onChange({ ...rules, sinceDays: Number(days) || null })}
      />
      <footer className={styles.foot}>
        <Button
          tone="plain"
          small
          onClick={() => {
            setTyped({})
            onReset()
          }}
        >
          Reset to this desk
        </Button>
        <Button small onClick={onDone}>
          Done
        </Button>
      </footer>
    </div>
  )
}
