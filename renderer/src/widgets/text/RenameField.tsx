// For widgets whose header shows something else than their name: the field to rename them is there only while it is used.
import { useOuterFrame } from '../../lib/widgetFrame/surroundings.ts'
import styles from './text.module.css'

export function RenameField({ widget }: { widget: { id: string; title: string } }) {
  const outer = useOuterFrame()
  if (!outer) return null
  return (
    <div className={styles.rename}>
      <outer.Title id={widget.id} label={widget.title} />
    </div>
  )
}
