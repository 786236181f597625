// The shortcuts of a box, to be put in order, renamed and removed.
import { type DragEvent, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { NameField } from '../../lib/NameField.tsx'
import styles from './ShortcutComposer.module.css'
import { ShortcutIcon } from './ShortcutIcon.tsx'
import { describeShortcut, type ShortcutLookup } from './shortcuts.ts'
import { type HomeShortcut, shortcutKey } from './types.ts'

interface Props {
  targets: readonly HomeShortcut[]
  lookup: ShortcutLookup
  onChange: (targets: HomeShortcut[]) => void
}

export function BoxRows({ targets, lookup, onChange }: Props) {
  const [renamed, setRenamed] = useState<string | null>(null)
  const [dragged, setDragged] = useState<string | null>(null)

  const saveName = (key: string, name: string) =>
    onChange(targets.map((target) => (shortcutKey(target) === key ? { ...target, label: name || undefined } : target)))
  const place = (key: string, at: number) => {
    const from = targets.findIndex((target) => shortcutKey(target) === key)
    const target = targets[from]
    if (target && from !== at && at >= 0 && at < targets.length) onChange(targets.toSpliced(from, 1).toSpliced(at, 0, target))
  }
  const onDragOver = (event: DragEvent, index: number) => {
    if (!dragged) return
    event.preventDefault()
    place(dragged, index)
  }
  return (
    <section>
      <h3>In this box</h3>
      {targets.map((target, index) => {
        const key = shortcutKey(target)
        const { label, caption, icon, tone, alive } = describeShortcut(target, lookup)
        return (
          // biome-ignore lint/a11y/noStaticElementInteractions: the handle moves it by keys too
          <div
            key={key}
            className={join(styles.row, styles.own, dragged === key && styles.dragged)}
            data-testid={`home-shortcut-composer-row-${index}`}
            onDragOver={(event) => onDragOver(event, index)}
            onDrop={(event) => event.preventDefault()}
          >
            <button
              type="button"
              className={styles.handle}
              aria-label={`Move ${label}`}
              data-tip="Drag, or use the arrow keys"
              draggable
              onDragStart={(event) => {
                event.dataTransfer.effectAllowed = 'move'
                setDragged(key)
              }}
              onDragEnd={() => setDragged(null)}
              onKeyDown={(event) => {
                const by = { ArrowUp: -1, ArrowDown: 1 }[event.key]
                if (!by) return
                event.preventDefault()
                place(key, index + by)
              }}
            >
              <SymbolIcon name="drag_indicator" size={16} />
            </button>
            <ShortcutIcon {...{ target, icon, tone }} chipSize={28} glyphSize={16} />
            {renamed === key ? (
              <NameField
                start={label}
                className="zv-field"
                aria-label="Name of the link"
                data-testid="home-shortcut-composer-rename"
                onSave={(name) => saveName(key, name)}
                onDone={() => setRenamed(null)}
              />
            ) : (
              <>
                <span className={join(styles.words, !alive && styles.gone)}>{label}</span>
                <small>{alive ? caption : 'Gone'}</small>
              </>
            )}
            {target.kind === 'url' && renamed !== key && (
              <IconButton
                small
                icon="edit"
                label="Rename"
                data-testid={`home-shortcut-composer-rename-${index}`}
                onClick={() => setRenamed(key)}
              />
            )}
            <IconButton
              small
              icon="close"
              label="Remove"
              data-testid={`home-shortcut-composer-remove-${index}`}
              onClick={() => onChange(targets.filter((one) => one !== target))}
            />
          </div>
        )
      })}
    </section>
  )
}
