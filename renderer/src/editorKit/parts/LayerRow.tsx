// One layer of a list of layers: eye, lock, and a name that a double-click or F2 changes. What else it can do stands at its end.
import { type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { NameField, type Naming } from '../../lib/NameField.tsx'
import styles from './LayerRow.module.css'

export interface LayerRowProps {
  name: string
  visible: boolean
  locked: boolean
  /** Nothing of it can be changed. */
  disabled?: boolean
  /** "Layer" or "path", as its buttons name it. */
  noun?: string
  mostLetters?: number
  /** Quiet, after the name: how many things lie on it. */
  detail?: ReactNode
  /** Between the lock and the name, such as a small picture. */
  lead?: ReactNode
  chosen?: boolean
  /** How deep it lies in groups. */
  level?: number
  onVisible: (visible: boolean) => void
  onLocked: (locked: boolean) => void
  /** Without it the name stays. Stored while it is typed, which is one step. */
  onRename?: ((name: string, naming: Naming) => void) | undefined
  onChoose?: (() => void) | undefined
  /** Further buttons. */
  children?: ReactNode
}

export function LayerRow({ name, visible, locked, disabled = false, noun = 'layer', level = 0, ...rest }: LayerRowProps) {
  const { mostLetters, detail, lead, chosen = false, onVisible, onLocked, onRename, onChoose, children } = rest
  const [naming, setNaming] = useState(false)
  const canName = !!onRename && !disabled
  const beginNaming = () => canName && setNaming(true)
  const row = useRef<HTMLLIElement>(null)
  return (
    <li
      ref={row}
      className={join(styles.row, chosen && styles.chosen)}
      style={level ? { paddingInlineStart: 14 * level } : undefined}
      aria-current={chosen || undefined}
      onKeyDown={(event) => {
        if (event.key !== 'F2' || !canName) return
        event.preventDefault()
        event.stopPropagation()
        setNaming(true)
      }}
    >
      <IconButton
        icon={visible ? 'visibility' : 'visibility_off'}
        label={`${visible ? 'Hide' : 'Show'} ${noun}`}
        small
        disabled={disabled}
        onClick={() => onVisible(!visible)}
      />
      <IconButton
        icon={locked ? 'lock' : 'lock_open'}
        label={`${locked ? 'Unlock' : 'Lock'} ${noun}`}
        small
        disabled={disabled}
        onClick={() => onLocked(!locked)}
      />
      {lead}
      {naming ? (
        <NameField
          start={name}
          aria-label={`Name of the ${noun}`}
          maxLength={mostLetters}
          onSave={(next, step) => next !== '' && next !== name && onRename?.(next, step)}
          onDone={(_, isByKey) => {
            if (!isByKey) return setNaming(false)
            // The keyboard goes on from the row.
            flushSync(() => setNaming(false))
            row.current?.querySelector<HTMLElement>('button:not([aria-label])')?.focus()
          }}
        />
      ) : onChoose ? (
        <button type="button" className={styles.name} onClick={onChoose} onDoubleClick={beginNaming}>
          {name} {detail !== undefined && <small>{detail}</small>}
        </button>
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: F2 on the row does the same
        <span className={styles.name} onDoubleClick={beginNaming}>
          {name} {detail !== undefined && <small>{detail}</small>}
        </span>
      )}
      {children}
    </li>
  )
}
