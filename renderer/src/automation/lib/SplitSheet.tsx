// A list at the left, one thing at the right.
import { type ReactElement, type ReactNode, useState } from 'react'
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import { FindField, findWords } from '../../lib/page/FindField.tsx'
import styles from './SplitSheet.module.css'

export interface SplitSheetProps {
  /** The product's picture in the catalogue, and the icon without one. */
  entity: { kind: string; id: string }
  icon: string
  tone: Tone
  title: string
  line: string
  newLabel: string
  onNew: () => unknown
  loaded: boolean
  /** Whole sentences. */
  errors: readonly (string | null)[]
  /** The rows of the list; none of them: only the icon. */
  rows: ReactElement<PickRowProps>[]
  /** Without a choice the overview shows. */
  isChosen: boolean
  onOverview: () => void
  testId: string
  children: ReactNode
}

export function SplitSheet(props: SplitSheetProps) {
  const { entity, icon, tone, title, line, newLabel, onNew, loaded, errors, rows, isChosen, onOverview, testId, children } = props
  const [sought, setSought] = useState('')
  const isSought = findWords(sought)
  return (
    <div className={styles.sheet} data-testid={testId}>
      <aside className={styles.picker}>
        <header>
          <EntityIcon {...entity} size={20} fallback={icon} style={toneStyle(tone)} />
          <h1>{title}</h1>
          {rows.length > 0 && <IconButton icon="dashboard" label="Module overview" on={!isChosen} onClick={onOverview} />}
          <IconButton icon="add" label={newLabel} onClick={() => void onNew()} />
        </header>
        <p className={styles.line}>{line}</p>
        <FindField wide among={rows.length} label="Search by name" value={sought} onChange={setSought} />
        {errors.filter(Boolean).map((error) => (
          <p key={error} className={styles.error} role="alert">
            {error}
          </p>
        ))}
        {!loaded && errors.every((error) => !error) && <Skeleton lines={4} className={styles.waiting} />}
        {loaded && !rows.length && (
          <span className={styles.none}>
            <SymbolIcon name={icon} size={28} />
          </span>
        )}
        <ul>{rows.filter((row) => isSought(row.props.title))}</ul>
      </aside>
      <div className={styles.work}>{children}</div>
    </div>
  )
}

export interface PickRowProps {
  title: string
  detail: string
  icon?: string
  chips?: ReactNode
  isOn: boolean
  isOff?: boolean
  onClick: () => void
}

export const PickRow = ({ title, detail, icon, chips, isOn, isOff, onClick }: PickRowProps) => (
  <li>
    <button
      type="button"
      aria-current={isOn || undefined}
      className={join(styles.row, isOn && styles.on, isOff && styles.off)}
      onClick={onClick}
    >
      {icon && <SymbolIcon name={icon} size={18} />}
      <span className={styles.words}>
        <b>{title}</b>
        <small>{detail}</small>
      </span>
      {chips}
    </button>
  </li>
)
