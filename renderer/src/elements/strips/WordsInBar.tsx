// Words that an element carries besides those it shows, typed in the bar.
import { BarGroup } from '../../editorKit/index.ts'
import styles from './strips.module.css'
import { useElementTools } from './tools.tsx'

interface WordsInBarProps {
  group: string
  label?: string
  value: string
  onChange(value: string): void
}

export function WordsInBar({ group, label = group, value, onChange }: WordsInBarProps) {
  const { host } = useElementTools()
  return (
    <BarGroup label={group}>
      <input
        type="text"
        className={styles.field}
        placeholder={label}
        aria-label={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onBlur={() => host.endRun()}
        onKeyDown={(event) => {
          event.stopPropagation()
          if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
          // Or Undo would go on taking back these words, whatever is pressed in the bar next.
          event.preventDefault()
          host.focus()
        }}
      />
    </BarGroup>
  )
}
