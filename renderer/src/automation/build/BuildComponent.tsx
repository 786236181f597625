// One part of an application while it is built.
import { useState } from 'react'
import type { AppComponent, ButtonAction } from '../../../../shared/automation/apps.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { SelectField, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useFirstField } from '../lib/useFirstField.ts'
import styles from './Build.module.css'
import { FIELD_KINDS, PARTS } from './words.ts'

export interface BuildComponentProps {
  component: AppComponent
  isNew: boolean
  isFirst: boolean
  isLast: boolean
  onChange: (patch: Partial<AppComponent>) => void
  onMove: (by: -1 | 1) => void
  onRemove: () => void
}

const splitOptions = (text: string) =>
  text
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean)

/** Keeps the commas and blanks that are still being typed. */
function OptionsField({ options, onChange }: { options: string[]; onChange: (options: string[]) => void }) {
  const [typed, setTyped] = useState(options.join(', '))
  const text = splitOptions(typed).join('\n') === options.join('\n') ? typed : options.join(', ')
  return (
    <TextField
      aria-label="Options"
      placeholder="Options, comma-separated"
      value={text}
      onChange={(next) => {
        setTyped(next)
        onChange(splitOptions(next))
      }}
    />
  )
}

function Parts({ component, onChange }: Pick<BuildComponentProps, 'component' | 'onChange'>) {
  const { type, label = '', text = '', fieldType = 'text', placeholder = '', options = [], action = { kind: 'none' } } = component
  const named = (words: string) => (
    <TextField aria-label={words} placeholder={words} value={label} onChange={(next) => onChange({ label: next })} />
  )
  switch (type) {
    case 'heading':
      return named('Heading text')
    case 'text':
      return (
        <TextArea
          rows={2}
          aria-label="Paragraph text"
          placeholder="Paragraph text"
          value={text}
          onChange={(next) => onChange({ text: next })}
        />
      )
    case 'button':
      return (
        <>
          {named('Button label')}
          <SelectField<ButtonAction['kind']>
            aria-label="What the button does"
            value={action.kind}
            onChange={(kind) => onChange({ action: { ...action, kind } })}
            options={[
              { value: 'none', label: 'No action (yet)' },
              { value: 'link', label: 'Open a link' },
            ]}
          />
          {action.kind === 'link' && (
            <TextField
              aria-label="Address"
              placeholder="https://"
              value={action.url ?? ''}
              error={action.url && !toHttpUrl(action.url) && 'Only web addresses (http or https) can be opened from a button.'}
              onChange={(url) => onChange({ action: { ...action, url } })}
            />
          )}
        </>
      )
    case 'field':
      return (
        <>
          {named('Field label')}
          <SelectField
            aria-label="Kind of field"
            value={fieldType}
            onChange={(next) => onChange({ fieldType: next })}
            options={FIELD_KINDS}
          />
          {fieldType === 'select' ? (
            <OptionsField options={options} onChange={(next) => onChange({ options: next })} />
          ) : (
            <TextField
              aria-label="Placeholder"
              placeholder="Placeholder"
              value={placeholder}
              onChange={(next) => onChange({ placeholder: next })}
            />
          )}
        </>
      )
    case 'divider':
      return <hr />
    default:
      return <p>This part cannot be changed here. It stays as it is.</p>
  }
}

export function BuildComponent({ component, isNew, isFirst, isLast, onChange, onMove, onRemove }: BuildComponentProps) {
  const about = PARTS.find(({ type }) => type === component.type)
  const place = useFirstField(isNew)
  return (
    <li ref={place} className={styles.part}>
      <header>
        <SymbolIcon name={about?.icon ?? 'help'} size={16} />
        <b>{about?.label ?? component.type}</b>
        <span className={styles.tools}>
          <IconButton small icon="arrow_upward" label="Move up" disabled={isFirst} onClick={() => onMove(-1)} />
          <IconButton small icon="arrow_downward" label="Move down" disabled={isLast} onClick={() => onMove(1)} />
          <IconButton small icon="close" label="Remove" onClick={onRemove} />
        </span>
      </header>
      <div className={styles.controls}>
        <Parts component={component} onChange={onChange} />
      </div>
    </li>
  )
}
