// The fields of one artboard, as they stand in its panel and in the ribbon.
import { useEffect, useRef, useState } from 'react'
import { findDrawSize } from '../../../../shared/draw/doc/olderBody.ts'
import type { DrawArtboard } from '../../../../shared/draw/doc/types.ts'
import { useTypedFigure } from '../../editorKit/index.ts'
import { useSavedText } from '../../lib/savedText.ts'
import type { DrawEditor } from '../core/editor.ts'
import { USUAL_SIZES } from '../dialogs/artboardFigures.ts'
import { focusCanvas } from '../shell/cycleFocus.ts'
import styles from './controls.module.css'

/** On a desk, keys that are pressed nowhere are the desk's: the next Undo would mean the whole drawing. */
function backToWork(field: HTMLElement) {
  const studio = field.closest<HTMLElement>('[data-office-shell]')
  if (studio) focusCanvas(studio)
  else field.blur()
}

interface NumberProps {
  /** One letter. */
  name: string
  label: string
  value: number
  min?: number
  max?: number
  onCommit: (value: number) => void
}
/** Whole numbers; anything else puts back what was there. */
export function ArtboardNumberField({ name, label, value, min = -Infinity, max = Infinity, onCommit }: NumberProps) {
  const [text, setText] = useState(String(value))
  useEffect(() => setText(String(value)), [value])
  const commit = () => {
    const typed = text.trim() ? Number(text.replace(',', '.')) : Number.NaN
    const next = Number.isFinite(typed) ? Math.round(Math.max(min, Math.min(max, typed))) : value
    setText(String(next))
    if (next !== value) onCommit(next)
  }
  const field = useTypedFigure(commit, () => setText(String(value)))
  return (
    <label className={styles.figure}>
      <span>{name}</span>
      <input
        {...field}
        type="text"
        inputMode="numeric"
        aria-label={label}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onFocus={(event) => event.target.select()}
        onKeyDown={(event) => {
          event.stopPropagation()
          if (event.key === 'Enter') backToWork(event.currentTarget)
          if (event.key === 'Escape') setText(String(value))
        }}
      />
    </label>
  )
}

interface NameProps {
  value: string
  disabledReason?: string | undefined
  /** Stored while it is typed; what has the same `typing` is one step. */
  onCommit: (name: string, typing: object) => void
}
export function ArtboardNameField({ value, disabledReason, onCommit }: NameProps) {
  const typing = useRef({})
  const { text, type, flush, reset } = useSavedText(value, (name) => name.trim() !== '' && onCommit(name, typing.current))
  const label = disabledReason ? `Artboard name — ${disabledReason}` : 'Artboard name'
  return (
    <input
      type="text"
      className={styles.name}
      maxLength={120}
      aria-label={label}
      data-tip={label}
      disabled={disabledReason !== undefined}
      value={text}
      onFocus={(event) => {
        typing.current = {}
        event.target.select()
      }}
      onChange={(event) => type(event.target.value)}
      onBlur={() => void flush()}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Escape') reset()
        if (event.key === 'Escape' || event.key === 'Enter') backToWork(event.currentTarget)
      }}
    />
  )
}

/** The usual sizes, after the artboard's own. */
export const artboardSizes = ({ h, w }: DrawArtboard) => [{ value: '', label: `Custom — ${w}×${h}` }, ...USUAL_SIZES]
export function chooseArtboardSize(editor: DrawEditor, { id }: DrawArtboard, presetId: string): void {
  const size = findDrawSize(presetId)
  if (size) editor.run('artboard.patch', { id, label: 'Artboard preset', patch: { w: size.w, h: size.h, presetId } })
}
export const patchArtboardField = (editor: DrawEditor, { id }: DrawArtboard, field: 'x' | 'y' | 'w' | 'h', value: number): void =>
  editor.run('artboard.patch', { id, label: field === 'x' || field === 'y' ? 'Move Artboard' : 'Artboard size', patch: { [field]: value } })
