// A length, an angle or a percentage in a dialog. It reads sums and units, and hands on each readable figure while one types.
import { useRef, useState } from 'react'
import type { DrawSettings } from '../../../../shared/draw/doc/types.ts'
import { Field } from '../../lib/kit/Field.tsx'
import { type UnitKind, unitWords } from '../controls/unitWords.ts'

interface UnitInputProps {
  label: string
  value: number
  kind: UnitKind
  settings: DrawSettings
  onCommit: (value: number) => void
  autoFocus?: boolean
}
export function UnitInput({ label, value, kind, settings, onCommit, autoFocus = false }: UnitInputProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const [isWrong, setIsWrong] = useState(false)
  /** "50%" means half of what stood there, not of what the first digit made of it. */
  const start = useRef(value)
  const { read, write } = unitWords(kind, settings, start.current)
  const shown = write(value)
  return (
    <Field label={label}>
      {(ids) => (
        <input
          type="text"
          inputMode="decimal"
          // biome-ignore lint/a11y/noAutofocus: whoever opens the dialog says next how much
          autoFocus={autoFocus}
          className="zv-field"
          {...ids}
          value={typed ?? shown}
          {...(isWrong && { 'aria-invalid': true })}
          onFocus={(event) => {
            start.current = value
            event.target.select()
          }}
          onChange={(event) => {
            setTyped(event.target.value)
            setIsWrong(false)
            const figure = read(event.target.value)
            if (Number.isFinite(figure)) onCommit(figure)
          }}
          onBlur={() => {
            setIsWrong(!!typed?.trim() && !Number.isFinite(read(typed)))
            setTyped(null)
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Escape' || typed === null) return
            event.stopPropagation()
            setTyped(null)
            setIsWrong(false)
            onCommit(start.current)
          }}
        />
      )}
    </Field>
  )
}
