// One part of an application as it runs. What is entered is forgotten with it.
import { useState } from 'react'
import type { AppComponent } from '../../../../shared/automation/apps.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import styles from './Build.module.css'

function PreviewField({ label, fieldType = 'text', placeholder, options = [] }: AppComponent) {
  const [value, setValue] = useState('')
  const name = label || 'Field'
  if (fieldType === 'checkbox') return <Check label={name} checked={value !== ''} onChange={(isOn) => setValue(isOn ? 'yes' : '')} />
  if (fieldType === 'select') {
    const choices = [{ value: '', label: 'Choose…' }, ...options.map((option) => ({ value: option, label: option }))]
    return <SelectField label={name} value={value} onChange={setValue} options={choices} />
  }
  const type = fieldType === 'number' || fieldType === 'date' ? fieldType : 'text'
  return <TextField label={name} type={type} placeholder={placeholder} value={value} onChange={setValue} />
}

export function PreviewComponent({ component }: { component: AppComponent }) {
  const { type, label, text, action } = component
  switch (type) {
    case 'heading':
      return <h3>{label || 'Heading'}</h3>
    case 'text':
      return <p className={styles.words}>{text}</p>
    case 'divider':
      return <hr />
    case 'button': {
      const isLink = action?.kind === 'link'
      const address = isLink ? toHttpUrl(action.url) : null
      return (
        <div>
          <Button
            data-tip={isLink && !address ? 'This button links to an address that cannot be opened' : undefined}
            onClick={() => address && void openAddress(address.href)}
          >
            {label || 'Button'}
          </Button>
        </div>
      )
    }
    case 'field':
      return <PreviewField {...component} />
    default:
      return <div />
  }
}
