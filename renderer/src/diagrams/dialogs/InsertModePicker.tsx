// Whether what is made joins the page or takes its place.
import { Radio } from '../../lib/kit/Check.tsx'
import styles from './dialogs.module.css'

export type InsertMode = 'add' | 'replace'
const MODES: readonly (readonly [InsertMode, string])[] = [
  ['add', 'Add to this page'],
  ['replace', 'Replace this page'],
]

export const InsertModePicker = ({ mode, setMode }: { mode: InsertMode; setMode: (mode: InsertMode) => void }) => (
  <div role="radiogroup" aria-label="Where it goes" className={styles.mode}>
    {MODES.map(([value, label]) => (
      <Radio key={value} label={label} name="diagram-insert-mode" checked={mode === value} onChange={() => setMode(value)} />
    ))}
  </div>
)
