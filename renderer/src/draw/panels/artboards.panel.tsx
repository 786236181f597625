// All artboards in their order, and the figures of the active one.
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { Check } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { NameField } from '../../lib/NameField.tsx'
import { artboardEditBlocker, movesArtWithArtboard } from '../commands/artboards.ts'
import { ArtboardNumberField, artboardSizes, chooseArtboardSize, patchArtboardField } from '../controls/ArtboardFields.tsx'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawPanel } from '../core/registry.ts'
import { LEAST_SIDE, MOST_SIDE } from '../dialogs/artboardFigures.ts'
import { useDraw } from '../shell/controls.tsx'
import styles from './panels.module.css'

function Artboards({ editor }: { editor: DrawEditor }) {
  const artboards = useDraw(editor, ({ doc }) => doc.artboards)
  const active = useDraw(editor, ({ doc }) => activeArtboard(doc))
  const isLocked = useDraw(editor, (state) => artboardEditBlocker(state) !== undefined)
  const movesArt = useDraw(editor, movesArtWithArtboard)
  const [naming, setNaming] = useState<string | null>(null)
  const rows = useRef<HTMLOListElement>(null)
  const { length } = artboards
  const action = (icon: string, label: string, command: string, isOff = false) => (
    <IconButton icon={icon} label={label} small disabled={isLocked || isOff} onClick={() => editor.run(command)} />
  )
  const figure = (name: string, field: 'x' | 'y' | 'w' | 'h', label: string) => (
    <ArtboardNumberField
      key={`${active.id} ${field}`}
      name={name}
      label={label}
      value={active[field]}
      {...((field === 'w' || field === 'h') && { min: LEAST_SIDE, max: MOST_SIDE })}
      onCommit={(value) => patchArtboardField(editor, active, field, value)}
    />
  )
  return (
    <div className={styles.artboards}>
      <div className={styles.head}>
        <span>
          {length} artboard{length === 1 ? '' : 's'}
        </span>
        {action('add', 'New artboard', 'artboard.new')}
        {action('library_add', 'Duplicate artboard', 'artboard.duplicate')}
        {action('grid_view', 'Rearrange all artboards', 'artboard.rearrange', length < 2)}
        {action('delete', 'Delete artboard', 'artboard.delete', length < 2)}
      </div>
      <ol ref={rows}>
        {artboards.map(({ h, id, name, w }, at) => (
          <li
            key={id}
            aria-current={id === active.id || undefined}
            onKeyDown={(event) => {
              if (event.key !== 'F2' || isLocked) return
              event.preventDefault()
              setNaming(id)
            }}
          >
            <span className={styles.number}>{at + 1}</span>
            {naming === id ? (
              <NameField
                start={name}
                aria-label="Artboard name"
                maxLength={120}
                onSave={(next, naming) =>
                  next !== '' && editor.history.together(naming, () => editor.run('artboard.rename', { id, name: next }))
                }
                onDone={(_, isByKey) => {
                  if (!isByKey) return setNaming(null)
                  flushSync(() => setNaming(null))
                  rows.current?.querySelectorAll<HTMLElement>(`.${styles.row}`)[at]?.focus()
                }}
              />
            ) : (
              <button
                type="button"
                className={styles.row}
                data-tip={`${name} — ${w} × ${h}`}
                onClick={() => editor.run('artboard.activate', id)}
                onDoubleClick={() => !isLocked && setNaming(id)}
              >
                {name}
              </button>
            )}
            <span className={styles.tools}>
              <IconButton
                icon="arrow_upward"
                label={`Move ${name} up`}
                small
                disabled={isLocked || at === 0}
                onClick={() => editor.run('artboard.reorder', { id, index: at - 1 })}
              />
              <IconButton
                icon="arrow_downward"
                label={`Move ${name} down`}
                small
                disabled={isLocked || at === length - 1}
                onClick={() => editor.run('artboard.reorder', { id, index: at + 1 })}
              />
            </span>
          </li>
        ))}
      </ol>
      <div className={styles.figures}>
        {figure('W', 'w', 'Artboard width')}
        {figure('H', 'h', 'Artboard height')}
        {figure('X', 'x', 'Artboard position X')}
        {figure('Y', 'y', 'Artboard position Y')}
      </div>
      <select
        aria-label="Preset"
        className={styles.preset}
        value={active.presetId ?? ''}
        onChange={(event) => chooseArtboardSize(editor, active, event.target.value)}
      >
        {artboardSizes(active).map(({ label, value }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
      <Check label="Move/copy artwork with artboard" checked={movesArt} onChange={() => editor.run('artboard.toggleMoveArt')} />
    </div>
  )
}
export default { id: 'artboards', title: 'Artboards', icon: 'dashboard', order: 20, Body: Artboards } satisfies DrawPanel
