// A paint as it is put together: nothing, one colour, or a gradient with its stops. Every change hands on the whole new paint.
import { useEffect, useState } from 'react'
import { isSafeCssColor } from '../../../../shared/draw/doc/colours.ts'
import { NO_PAINT, solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawPaint, DrawStop } from '../../../../shared/draw/doc/types.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './paint.module.css'
import { PALETTE } from './palette.ts'

const FIRST = '#6d5dfc'
const SECOND = '#ffffff'
const ADDED = '#888888'
const SIX_DIGITS = /^#[\da-f]{6}$/i
/** The system's picker knows no other form. */
const pickerValue = (colour: string): string => (SIX_DIGITS.test(colour) ? colour : '#000000')

interface ColourProps {
  value: string
  onChange: (colour: string) => void
  disabled?: boolean
}
export function DrawColourInput({ value, onChange, disabled = false }: ColourProps) {
  const [text, setText] = useState(value)
  const [isTyping, setIsTyping] = useState(false)
  useEffect(() => {
    if (!isTyping) setText(value)
  }, [value, isTyping])
  return (
    <span className={styles.colour}>
      <input
        type="color"
        aria-label="Colour"
        value={pickerValue(value)}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
      />
      <input
        type="text"
        aria-label="Colour hex value"
        spellCheck={false}
        value={text}
        disabled={disabled}
        onFocus={() => setIsTyping(true)}
        onBlur={() => setIsTyping(false)}
        onChange={(event) => {
          const typed = event.target.value
          setText(typed)
          // Half a colour would be read as none when the drawing is opened again.
          if (isSafeCssColor(typed.trim())) onChange(typed.trim())
        }}
      />
    </span>
  )
}

type Gradient = Extract<DrawPaint, { type: 'linear' | 'radial' }>
type Kind = 'none' | 'solid' | Gradient['type']
const KINDS: readonly (readonly [Kind, string, string])[] = [
  ['none', 'None', 'block'],
  ['solid', 'Solid', 'square'],
  ['linear', 'Linear gradient', 'gradient'],
  ['radial', 'Radial gradient', 'blur_circular'],
]
const isGradient = (paint: DrawPaint): paint is Gradient => paint.type === 'linear' || paint.type === 'radial'

export function paintOfKind(paint: DrawPaint, kind: Kind): DrawPaint {
  if (kind === paint.type) return paint
  if (kind === 'none') return NO_PAINT
  if (kind === 'solid') return solid((isGradient(paint) && paint.stops[0]?.color) || FIRST)
  const stops = [
    { offset: 0, color: paint.type === 'solid' ? paint.color : FIRST },
    { offset: 1, color: SECOND },
  ]
  return kind === 'linear' ? { type: kind, angle: 90, stops } : { type: kind, stops }
}
const withStops = (paint: Gradient, stops: readonly DrawStop[]): DrawPaint => ({ ...paint, stops })
export const withAddedStop = (paint: Gradient): DrawPaint =>
  withStops(
    paint,
    [...paint.stops, { offset: 0.5, color: ADDED }].sort((a, b) => a.offset - b.offset),
  )

interface PaintProps {
  paint: DrawPaint
  onChange: (paint: DrawPaint) => void
}
export function DrawPaintEditor({ paint, onChange }: PaintProps) {
  return (
    <div className={styles.editor}>
      <div className={styles.kinds}>
        {KINDS.map(([kind, label, icon]) => (
          <button
            key={kind}
            type="button"
            aria-label={label}
            data-tip={label}
            aria-pressed={paint.type === kind}
            onClick={() => paint.type !== kind && onChange(paintOfKind(paint, kind))}
          >
            <SymbolIcon name={icon} size={16} />
          </button>
        ))}
      </div>
      {paint.type === 'solid' && (
        <>
          <div className={styles.palette}>
            {PALETTE.map((colour) => (
              <button
                key={colour}
                type="button"
                aria-label={colour}
                aria-pressed={colour === paint.color.toLowerCase()}
                style={{ background: colour }}
                onClick={() => onChange({ ...paint, color: colour })}
              />
            ))}
          </div>
          <DrawColourInput value={paint.color} onChange={(color) => onChange({ ...paint, color })} />
        </>
      )}
      {isGradient(paint) && <Stops paint={paint} onChange={onChange} />}
    </div>
  )
}

function Stops({ paint, onChange }: PaintProps & { paint: Gradient }) {
  const patch = (at: number, change: Partial<DrawStop>) =>
    onChange(
      withStops(
        paint,
        paint.stops.map((stop, index) => (index === at ? { ...stop, ...change } : stop)),
      ),
    )
  return (
    <>
      {paint.stops.map((stop, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stop is its place in the list
        <div key={at} className={styles.stop}>
          <input
            type="color"
            aria-label={`Stop ${at + 1} colour`}
            value={pickerValue(stop.color)}
            onChange={(event) => patch(at, { color: event.target.value })}
          />
          <input
            type="range"
            aria-label={`Stop ${at + 1} position`}
            min={0}
            max={100}
            value={Math.round(stop.offset * 100)}
            onChange={(event) => patch(at, { offset: Number(event.target.value) / 100 })}
          />
          <span>{Math.round(stop.offset * 100)}%</span>
          {paint.stops.length > 2 && (
            <IconButton icon="close" label="Remove stop" small onClick={() => onChange(withStops(paint, paint.stops.toSpliced(at, 1)))} />
          )}
        </div>
      ))}
      <div className={styles.foot}>
        <button type="button" className={styles.add} onClick={() => onChange(withAddedStop(paint))}>
          <SymbolIcon name="add" size={16} />
          Add stop
        </button>
        {paint.type === 'linear' && <Angle paint={paint} onChange={onChange} />}
      </div>
    </>
  )
}

function Angle({ paint, onChange }: PaintProps & { paint: Extract<DrawPaint, { type: 'linear' }> }) {
  const { angle = 0, from: _, to: __, ...rest } = paint
  const [text, setText] = useState(String(angle))
  useEffect(() => setText((now) => ((Number(now) || 0) === angle ? now : String(angle))), [angle])
  return (
    <label className={styles.angle} data-tip="Angle in degrees">
      <SymbolIcon name="rotate_right" size={16} />
      <input
        type="text"
        inputMode="decimal"
        aria-label="Gradient angle in degrees"
        value={text}
        onChange={(event) => {
          setText(event.target.value)
          // Ends that came with a file would hold against the angle.
          onChange({ ...rest, angle: Number(event.target.value.replace(',', '.')) || 0 })
        }}
      />
      °
    </label>
  )
}
