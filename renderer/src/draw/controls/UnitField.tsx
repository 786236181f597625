// A length or an angle in a strip, with its short name before it. It reads sums and units: "10mm*2".
import { BarNumberInput } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { useDraw } from '../shell/controls.tsx'
import styles from './controls.module.css'
import { type UnitKind, unitWords } from './unitWords.ts'

interface UnitFieldProps {
  editor: DrawEditor
  name: string
  label: string
  kind?: UnitKind
  /** In units of the drawing, or degrees. */
  value: number | undefined
  width: number
  testid?: string
  disabledReason?: string | undefined
  onCommit: (value: number) => void
  /** Where an empty field means something. */
  onClear?: () => void
}
export function UnitField({
  editor,
  name,
  label,
  kind = 'length',
  value,
  width,
  testid,
  disabledReason,
  onCommit,
  onClear,
}: UnitFieldProps) {
  const settings = useDraw(editor, (state) => state.doc.settings)
  return (
    <span className={styles.named}>
      <span aria-hidden="true">{name}</span>
      <BarNumberInput
        label={label}
        value={value}
        width={width}
        {...unitWords(kind, settings, value)}
        {...(testid && { testid })}
        {...(disabledReason && { disabled: true, disabledReason })}
        onChange={onCommit}
        {...(onClear && { onClear })}
      />
    </span>
  )
}
