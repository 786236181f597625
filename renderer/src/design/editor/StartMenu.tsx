// Another size for the open design, or a template in its place.
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { PIXELS_PER_INCH } from '../../../../shared/writing/pageSetup.ts'
import { AnchoredPopover, READ_ONLY_REASON } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { designStartGroups, type StartEntry } from '../hub/templates.ts'
import styles from './editor.module.css'

export interface PageSize {
  id: string
  category: string
  label: string
  w: number
  h: number
}
interface StartMenuProps {
  width: number
  height: number
  readOnly: boolean
  onTemplate: (id: string) => void
  onSize: (size: PageSize) => void
}

export function DesignStartMenu({ width, height, readOnly, onTemplate, onSize }: StartMenuProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  const tip = 'Start from a template, or set the page size'
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.size}
        aria-haspopup="menu"
        aria-expanded={open && !readOnly}
        disabled={readOnly}
        data-tip={readOnly ? `${tip}. ${READ_ONLY_REASON}` : tip}
        data-testid="design-size"
        onClick={() => setOpen(!open)}
      >
        {width} × {height}
        <SymbolIcon name="arrow_drop_down" size={16} />
      </button>
      {open && !readOnly && (
        <AnchoredPopover anchor={button.current} onClose={close} label="Start from" minWidth={288} testid="design-start">
          <StartList
            size={{ width, height }}
            onSize={(size) => {
              close()
              onSize(size)
            }}
            onTemplate={(id) => {
              close()
              onTemplate(id)
            }}
          />
        </AnchoredPopover>
      )}
    </>
  )
}

interface StartListProps extends Pick<StartMenuProps, 'onSize' | 'onTemplate'> {
  size: { width: number; height: number }
}

function StartList({ size, onSize, onTemplate }: StartListProps) {
  const groups = useMemo(designStartGroups, [])
  const [isCustom, setCustom] = useState(false)
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isCustom) list.current?.querySelector<HTMLElement>('[role=menuitem]')?.focus()
  }, [isCustom])
  if (isCustom) return <CustomSizeForm {...size} onSize={onSize} onBack={() => setCustom(false)} />
  const choose = ({ kind, ...entry }: StartEntry, category: string) =>
    kind === 'template' ? onTemplate(entry.id) : onSize({ ...entry, category })
  return (
    <div
      ref={list}
      className={styles.start}
      role="menu"
      tabIndex={-1}
      aria-label="Start from"
      onKeyDown={(event: KeyboardEvent<HTMLDivElement>) => void moveFocus(event, '[role=menuitem]')}
    >
      <p>A template brings a layout and its size. A size changes the page and keeps your work.</p>
      {groups.map(({ id: category, label, entries }) => (
        <section key={category} aria-label={label}>
          <h3>{label}</h3>
          {entries.map((entry) => (
            <button key={entry.id} type="button" role="menuitem" onClick={() => choose(entry, category)}>
              <SymbolIcon name={entry.kind === 'template' ? 'dashboard' : 'crop_free'} size={16} />
              {entry.label}
              <small>
                {entry.w}×{entry.h}
              </small>
            </button>
          ))}
        </section>
      ))}
      <button type="button" role="menuitem" onClick={() => setCustom(true)}>
        <SymbolIcon name="straighten" size={16} />
        Custom size…
      </button>
    </div>
  )
}

const UNITS = { px: 1, mm: PIXELS_PER_INCH / 25.4, in: PIXELS_PER_INCH } as const
type Unit = keyof typeof UNITS
const [LEAST, MOST] = [16, 10_000]
type Turn = 'portrait' | 'landscape' | null

/** In whole pixels; null where no page can be that large or small. */
export function readCustomSize(sides: readonly [string, string], unit: Unit, turn: Turn = null): { w: number; h: number } | null {
  const pixels = sides.map((side) => Math.round(Number(side.trim().replace(',', '.')) * UNITS[unit]))
  if (!pixels.every((side) => side >= LEAST && side <= MOST)) return null
  const [w = 0, h = 0] = pixels
  const [short, long] = [Math.min(w, h), Math.max(w, h)]
  if (!turn) return { w, h }
  return turn === 'portrait' ? { w: short, h: long } : { w: long, h: short }
}
const written = (pixels: number, unit: Unit) => String(Math.round((pixels / UNITS[unit]) * 100) / 100)

interface CustomSizeFormProps {
  width: number
  height: number
  onSize: (size: PageSize) => void
  onBack: () => void
}

function CustomSizeForm({ width, height, onSize, onBack }: CustomSizeFormProps) {
  const [sides, setSides] = useState<[string, string]>([String(width), String(height)])
  const [unit, setUnit] = useState<Unit>('px')
  const [isWrong, setWrong] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current?.select(), [])
  const apply = (turn: Turn = null) => {
    const size = readCustomSize(sides, unit, turn)
    setWrong(!size)
    if (size) onSize({ id: 'custom', category: 'custom', label: 'Custom size', ...size })
  }
  const changeUnit = (next: Unit) => {
    const convert = (side: string) => (Number(side) > 0 ? written(Number(side) * UNITS[unit], next) : side)
    setSides([convert(sides[0]), convert(sides[1])])
    setUnit(next)
  }
  return (
    <form
      className={styles.custom}
      aria-label="Custom size"
      onSubmit={(event) => {
        event.preventDefault()
        apply()
      }}
    >
      <strong>Custom size</strong>
      <div>
        <input
          ref={field}
          className="zv-field"
          inputMode="decimal"
          aria-label="Width"
          value={sides[0]}
          onChange={(event) => setSides([event.target.value, sides[1]])}
        />
        ×
        <input
          className="zv-field"
          inputMode="decimal"
          aria-label="Height"
          value={sides[1]}
          onChange={(event) => setSides([sides[0], event.target.value])}
        />
        <select className="zv-field" aria-label="Unit" value={unit} onChange={(event) => changeUnit(event.target.value as Unit)}>
          {Object.keys(UNITS).map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
      </div>
      {isWrong && <p role="alert">Give a width and height between 16px and 10000px.</p>}
      <div>
        <Button small onClick={() => apply('portrait')}>
          Portrait
        </Button>
        <Button small onClick={() => apply('landscape')}>
          Landscape
        </Button>
        <Button small tone="primary" type="submit">
          Apply
        </Button>
      </div>
      <Button small tone="plain" icon="arrow_back" onClick={onBack}>
        Back to the list
      </Button>
    </form>
  )
}
