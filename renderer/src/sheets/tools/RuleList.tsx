import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './rules.module.css'

export interface ListedRule {
  id: string
  range: string
  words: string
  /** A colour or gradient that shows how it paints. */
  swatch?: string | undefined
}

interface RuleListProps {
  rules: readonly ListedRule[]
  /** What each of them is called. */
  noun?: string
  onRemove?: ((id: string) => void) | undefined
}

/** The rules that are there, each with a way to remove it. */
export function RuleList({ rules, noun = 'rule', onRemove }: RuleListProps) {
  if (!rules.length) return null
  return (
    <div className={styles.list}>
      {rules.map(({ id, range, words, swatch }) => (
        <div key={id} className={styles.item}>
          {swatch && <i style={{ background: swatch }} />}
          <b>{range}</b>
          <span title={words}>{words}</span>
          {onRemove && <IconButton icon="close" label={`Remove ${noun}`} small onClick={() => onRemove(id)} />}
        </div>
      ))}
    </div>
  )
}
