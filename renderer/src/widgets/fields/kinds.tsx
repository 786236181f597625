// The widget that holds one typed value.

import { valueInWords } from '../../../../shared/cells/cellText.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { labelOfType, readField } from './fieldContent.ts'
import styles from './fields.module.css'

const FieldPreview: NonNullable<WidgetKindBody['preview']> = ({ widget }) => {
  const { def, value } = readField(widget.content)
  if (!def) return <p className={styles.quiet}>Pick a field type</p>
  return (
    <div className={styles.still}>
      <span>{def.label || labelOfType(def.type)}</span>
      <strong>{valueInWords(def, value, regionOf()) || '—'}</strong>
    </div>
  )
}

export const kinds: WidgetKindBody[] = [{ kind: 'field', load: () => import('./FieldWidget.tsx'), preview: FieldPreview }]
