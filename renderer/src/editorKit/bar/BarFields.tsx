// The fields of a strip: a choice, a number, a font size. They take the focus, and keep their keys from the editor's shortcuts.
import { type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import styles from './Bar.module.css'
import { BarDropdownMenu } from './BarDropdownMenu.tsx'
import { controlAttributes, useBarControl } from './barState.ts'
import { placeBefore } from './beforeBar.ts'
import { undoBesideWork } from './menuKeys.ts'
import type { BarControl, BarMenuItem } from './types.ts'
import { useTypedFigure } from './useTypedFigure.ts'

export interface BarSelectProps extends BarControl {
  value: string
  options: readonly BarOption[]
  /** More options, each below a heading. */
  groups?: readonly { label: string; options: readonly BarOption[] }[]
  onChange: (value: string) => unknown
  width?: number
}
interface BarOption {
  value: string
  label: string
}

const toOption = ({ value, label }: BarOption) => (
  <option key={value} value={value}>
    {label}
  </option>
)

/** A field takes the focus from the editor, and gives it back when it is done. */
function useFocusBefore() {
  const before = useRef<Element | null>(null)
  return {
    remember: ({ relatedTarget }: FocusEvent) => {
      before.current = placeBefore(relatedTarget)
    },
    giveBack: () => {
      if (before.current instanceof HTMLElement && before.current.isConnected) before.current.focus({ preventScroll: true })
    },
  }
}

export function BarSelect({ value, options, groups = [], onChange, width = 110, ...control }: BarSelectProps) {
  const state = useBarControl(control)
  const focus = useFocusBefore()
  /** Arrow keys and letters choose while the list is closed: there may be more of them to come. */
  const isStepping = useRef(false)
  const all = [...options, ...groups.flatMap((group) => group.options)]
  const onKeyDown = (event: KeyboardEvent<HTMLSelectElement>) => {
    // The frame of the editor takes back what was chosen, and leads on.
    if (undoKeyIntent(event.nativeEvent) || event.key === 'F6') return
    event.stopPropagation()
    isStepping.current = !event.altKey && event.key !== ' '
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault()
    focus.giveBack()
  }
  return (
    <span className={styles.select} style={{ width }}>
      <select
        value={value}
        onFocus={focus.remember}
        onChange={(event) => {
          void onChange(event.target.value)
          if (!isStepping.current) focus.giveBack()
        }}
        onPointerDown={() => {
          isStepping.current = false
        }}
        onKeyDown={onKeyDown}
        {...controlAttributes(control, state, 'select')}
      >
        {!all.some((option) => option.value === value) && <option value={value} hidden />}
        {options.map(toOption)}
        {groups.map((group) => (
          <optgroup key={group.label} label={group.label}>
            {group.options.map(toOption)}
          </optgroup>
        ))}
      </select>
      <SymbolIcon name="arrow_drop_down" size={16} />
    </span>
  )
}

export interface BarNumberInputProps extends BarControl {
  value?: number | undefined
  fallback?: number | undefined
  onChange: (value: number) => unknown
  min?: number
  max?: number
  step?: number
  suffix?: string
  width?: number
  /** What people may type in place of a plain number, such as "10 mm"; not a number where it cannot be read. */
  read?: (text: string) => number
  /** How the value is written, when not as a plain number. */
  write?: (value: number) => string
  /** Where an empty field means something. */
  onClear?: () => unknown
}

const clamp = (value: number, min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY) => Math.min(max, Math.max(min, value))
/** Steps of 0.1 would add up to 0.30000000000000004. */
const tidy = (value: number) => Number(value.toPrecision(12))
const readNumber = (text: string) => (text.trim() === '' ? Number.NaN : Number(text.trim().replace(',', '.')))

export function BarNumberInput(props: BarNumberInputProps) {
  const {
    value,
    fallback,
    onChange,
    min,
    max,
    step = 1,
    suffix,
    width = 56,
    read = readNumber,
    write = String,
    onClear,
    ...control
  } = props
  const state = useBarControl(control)
  const shown = value ?? fallback
  const shownText = shown === undefined ? '' : write(shown)
  const [text, setText] = useState(shownText)
  const [isWrong, setIsWrong] = useState(false)
  const focus = useFocusBefore()
  useEffect(() => setText(shownText), [shownText])
  const isDone = useRef(false)

  const commit = () => {
    if (isDone.current) return
    // The value may be finer than what is written.
    if (text === shownText) return
    if (onClear && !text.trim()) return onClear()
    // The sign that stands behind the field may be typed too.
    const typed = read(suffix && text.trim().endsWith(suffix) ? text.trim().slice(0, -suffix.length) : text)
    if (!Number.isFinite(typed)) {
      setIsWrong(text.trim() !== '')
      return setText(shownText)
    }
    const next = clamp(typed, min, max)
    if (next !== shown) onChange(next)
    // A new value comes back and is written then. Not every one does: a path that was turned is at 0° again.
    setText(shownText)
  }
  const field = useTypedFigure(commit, () => setText(shownText))
  /** It is kept already, or called off: losing the focus is no further word. */
  const leave = () => {
    isDone.current = true
    focus.giveBack()
    isDone.current = false
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'F6') return
    event.stopPropagation()
    if (text === shownText && undoBesideWork(event.nativeEvent, true)) return
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') {
      event.preventDefault()
      commit()
      leave()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      setIsWrong(false)
      setText(shownText)
      leave()
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault()
      const from = text === shownText && shown !== undefined ? shown : read(text)
      // Several sizes or strengths have none to begin from.
      if (!Number.isFinite(from) && (control.semantic === 'font-size' || suffix === '%')) return
      const by = step * (event.shiftKey ? 10 : 1) * (event.key === 'ArrowUp' ? 1 : -1)
      onChange(clamp(tidy((Number.isFinite(from) ? from : 0) + by), min, max))
    }
  }
  return (
    <span className={styles.number}>
      <input
        {...field}
        type="text"
        inputMode="decimal"
        placeholder="—"
        value={text}
        style={{ width }}
        aria-invalid={isWrong || undefined}
        onChange={(event) => {
          setIsWrong(false)
          setText(event.target.value)
        }}
        onFocus={(event) => {
          focus.remember(event)
          event.target.select()
        }}
        onKeyDown={onKeyDown}
        {...controlAttributes(control, state, 'number')}
      />
      {suffix && <small>{suffix}</small>}
    </span>
  )
}

export interface BarFontSizeInputProps extends Omit<BarNumberInputProps, 'label' | 'step'> {
  label?: string
  onClear?: () => unknown
  presets?: readonly number[]
}

export function BarFontSizeInput({ label = 'Font size', onClear, presets, min = 1, width = 48, ...rest }: BarFontSizeInputProps) {
  const { value, onChange, disabled, disabledReason, readOnlySafe, testid } = rest
  const items: (BarMenuItem | 'sep')[] = (presets ?? []).map((preset) => ({
    label: String(preset),
    active: preset === value,
    run: () => onChange(preset),
  }))
  if (onClear) items.unshift({ label: 'Default', active: value === undefined, run: onClear }, 'sep')
  return (
    <span className={styles.joined}>
      <BarNumberInput semantic="font-size" {...rest} {...{ label, min, width }} />
      {!!presets?.length && (
        <BarDropdownMenu
          icon="format_size"
          label="Font size presets"
          showLabel={false}
          bare
          items={items}
          {...{ ...(disabled && { disabled }), ...(disabledReason && { disabledReason }), ...(readOnlySafe && { readOnlySafe }) }}
          {...(testid && { testid: `${testid}-presets` })}
        />
      )}
    </span>
  )
}
