// What a button field does when it is pressed.
import { defaultFieldConfig } from '../../../../shared/fieldTypes.ts'
import type { ColumnConfig } from '../../../../shared/records/table.ts'
import { SelectField, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import styles from './fields.module.css'

const PLACEHOLDERS: Record<string, string> = {
  'ai-prompt': 'Prompt for Claude…',
  shell: 'Shell command — e.g. say "hello"',
}

export function ButtonSetupEditor({ config, onChange }: { config: ColumnConfig; onChange: (config: ColumnConfig) => void }) {
  const { action = 'shell', label = '', payload = '' } = { ...defaultFieldConfig('button'), ...config }
  return (
    <div className={styles.settings}>
      <SectionLabel>Button setup</SectionLabel>
      <SelectField
        aria-label="What the button does"
        value={action}
        onChange={(next) => onChange({ ...config, action: next })}
        options={[
          { value: 'ai-prompt', label: 'AI prompt' },
          { value: 'shell', label: 'Shell command' },
        ]}
      />
      <TextField
        aria-label="Button label"
        placeholder="Button label"
        value={label}
        onChange={(next) => onChange({ ...config, label: next })}
      />
      <TextArea
        aria-label="What it runs"
        rows={3}
        placeholder={PLACEHOLDERS[action]}
        value={payload}
        onChange={(next) => onChange({ ...config, payload: next })}
      />
    </div>
  )
}
