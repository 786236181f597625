// Chooses a font by its look.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { AnchoredPopover } from './AnchoredPopover.tsx'
import bar from './Bar.module.css'
import { controlAttributes, keepFocus, useBarControl } from './barState.ts'
import styles from './FontPicker.module.css'
import { ensureOfficeFont, fontName, OFFICE_FONTS } from './fonts.ts'
import type { BarControl } from './types.ts'

export interface FontPickerProps extends Partial<BarControl> {
  /** Empty for the default. */
  value: string
  onChange: (family: string) => unknown
  compact?: boolean
  /** Entries of the host's own, such as the fonts of a theme. */
  extra?: readonly { value: string; label: string }[]
  /** The selection holds several fonts. */
  mixed?: boolean
  allowDefault?: boolean
  width?: number
}

const MOST = 60
const NO_EXTRA: readonly { value: string; label: string }[] = []

export function FontPicker(props: FontPickerProps) {
  const { value, onChange, compact, extra = NO_EXTRA, mixed, allowDefault = true, width = compact ? 92 : 112, ...rest } = props
  const control = { semantic: 'font-family', ...rest, label: rest.label ?? 'Font' }
  const state = useBarControl(control)
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  const name = extra.find((entry) => entry.value === value)?.label ?? (value ? ensureOfficeFont(value) : 'Default')
  const shown = mixed ? 'Mixed' : name
  return (
    <>
      <button
        ref={anchor}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={open}
        className={join(bar.button, bar.worded, bar.menuButton, open && bar.open)}
        style={{ width, ...(value && !mixed && { fontFamily: value }) }}
        onMouseDown={keepFocus}
        onClick={() => setOpen(!open)}
        {...controlAttributes(control, state, 'menu', shown)}
      >
        <span className={bar.value}>{shown}</span>
        <SymbolIcon name="arrow_drop_down" size={16} className={bar.arrow} />
      </button>
      {open && (
        <AnchoredPopover anchor={anchor.current} onClose={() => setOpen(false)} role="listbox" label="Fonts" minWidth={224}>
          <FontList
            value={value}
            entries={[...extra, ...(allowDefault ? [{ value: '', label: 'Default' }] : [])]}
            onPick={(family) => {
              setOpen(false)
              onChange(family)
            }}
          />
        </AnchoredPopover>
      )}
    </>
  )
}

interface FontListProps {
  value: string
  entries: readonly { value: string; label: string }[]
  onPick: (family: string) => void
}

function FontList({ value, entries, onPick }: FontListProps) {
  const [search, setSearch] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const [before] = useState(() => document.activeElement)
  const wanted = search.trim().toLowerCase()
  const matches = (label: string) => label.toLowerCase().includes(wanted)
  const fonts = OFFICE_FONTS.filter(matches).slice(0, MOST)
  const own = entries.filter(({ label }) => matches(label))

  useEffect(() => field.current?.focus({ preventScroll: true }), [])
  const pick = (family: string) => {
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true })
    onPick(family)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const first = own[0]?.value ?? fonts[0]
    if (event.key === 'Enter' && event.target === field.current && first !== undefined) {
      event.preventDefault()
      pick(wanted ? (fonts[0] ?? first) : first)
    } else if (event.key.startsWith('Arrow')) moveFocus(event, 'input, button')
  }
  const row = (family: string, label: string) => (
    <button
      key={family || 'default'}
      type="button"
      role="option"
      aria-selected={fontName(family) === fontName(value)}
      style={family ? { fontFamily: family } : undefined}
      onMouseDown={keepFocus}
      onClick={() => pick(family)}
    >
      {label}
      {fontName(family) === fontName(value) && <SymbolIcon name="check" size={16} />}
    </button>
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the rows inside
    <div className={styles.fonts} onKeyDown={onKeyDown}>
      <input
        ref={field}
        className="zv-field"
        aria-label="Search fonts"
        placeholder="Search fonts…"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <div className={styles.list}>
        {own.map((entry) => row(entry.value, entry.label))}
        {fonts.map((family) => row(family, family))}
        {!own.length && !fonts.length && <p>No matching font</p>}
      </div>
    </div>
  )
}
