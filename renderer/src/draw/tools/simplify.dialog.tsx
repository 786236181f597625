// Fewer anchors for the selected paths, seen in the drawing while one chooses.
import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { grownBox } from '../../../../shared/draw/geometry/boxes.ts'
import { pathData, transformPathNodes } from '../../../../shared/draw/geometry/path.ts'
import { SIMPLIFY_DEFAULTS } from '../../../../shared/draw/geometry/simplify.ts'
import { findPathObject, objectWorldMatrix } from '../../../../shared/draw/ops/anchors.ts'
import { selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { autoSimplifyPrecision, countPathPoints, simplifyPaths } from '../../../../shared/draw/ops/simplify.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import type { DrawDialog } from '../core/registry.ts'
import form from '../dialogs/dialogs.module.css'
import { useShownPreview } from '../transform/preview.ts'
import { ACCENT } from './marquee.tsx'
import { selectedPathIds } from './path.commands.ts'
import styles from './simplify.module.css'

interface RangeProps {
  label: string
  value: number
  max: number
  unit: string
  ends: readonly [string, string]
  onChange: (value: number) => void
}
function Range({ ends, label, max, onChange, unit, value }: RangeProps) {
  return (
    <fieldset className={styles.range}>
      <legend>{label}</legend>
      <span className={styles.values}>
        <input type="range" aria-label={label} min={0} max={max} value={value} onChange={(event) => onChange(event.target.valueAsNumber)} />
        <input
          type="number"
          className="zv-field"
          aria-label={`${label}, typed`}
          min={0}
          max={max}
          value={value}
          onChange={(event) => onChange(Math.max(0, Math.min(max, event.target.valueAsNumber || 0)))}
        />
        {unit}
      </span>
      <small>
        <span>{ends[0]}</span>
        <span>{ends[1]}</span>
      </small>
    </fieldset>
  )
}

function SimplifyComparison({ after, before, ids }: { before: DrawDocV2; after: DrawDocV2; ids: readonly string[] }) {
  const box = selectionBounds(before, ids)
  if (!box) return null
  const larger = Math.max(box.w, box.h)
  const { x, y, w, h } = grownBox(box, larger * 0.05 + 1)
  const k = larger / 300
  const lines = (doc: DrawDocV2) =>
    ids
      .map((id) => ({ id, object: findPathObject(doc, id) }))
      .map(({ id, object }) => (object ? pathData(transformPathNodes(object.path, objectWorldMatrix(doc, id)), false) : ''))
      .join(' ')
  return (
    <svg className={styles.comparison} viewBox={`${x} ${y} ${w} ${h}`} role="img" aria-label="Original path below the simplified one">
      <path d={lines(before)} fill="none" stroke="#a8a29e" strokeWidth={3 * k} />
      <path d={lines(after)} fill="none" stroke={ACCENT} strokeWidth={1.2 * k} />
    </svg>
  )
}

const Body: DrawDialog['Body'] = ({ editor, onClose }) => {
  const [ids] = useState(() => selectedPathIds(editor))
  const { base: doc, show } = useShownPreview(editor)
  const [options, setOptions] = useState(SIMPLIFY_DEFAULTS)
  const [hasPreview, setPreview] = useState(true)
  const [hasOriginal, setOriginal] = useState(false)
  // While a slider moves only its last value is worked out.
  const settled = useDeferredValue(options)
  const made = useMemo(() => simplifyPaths(doc, ids, settled), [doc, ids, settled])

  useEffect(() => show(hasPreview ? made : undefined), [show, hasPreview, made])
  const keep = () => {
    show(undefined)
    editor.history.commit(simplifyPaths(doc, ids, options), 'Simplify')
    editor.set({ anchors: {} })
    onClose()
  }
  return (
    <form
      className={form.form}
      onSubmit={(event) => {
        event.preventDefault()
        keep()
      }}
    >
      <Range
        label="Simplify Curve"
        value={options.precision}
        max={100}
        unit="%"
        ends={['Minimum points', 'Maximum points']}
        onChange={(precision) => setOptions({ ...options, precision })}
      />
      <Range
        label="Corner Point Angle Threshold"
        value={options.angleThreshold}
        max={180}
        unit="°"
        ends={['Smooth', 'Sharp']}
        onChange={(angleThreshold) => setOptions({ ...options, angleThreshold })}
      />
      <fieldset>
        <Check
          label="Convert to Straight Lines"
          checked={options.straightLines}
          onChange={(straightLines) => setOptions({ ...options, straightLines })}
        />
        <Check label="Show Original Path" checked={hasOriginal} onChange={setOriginal} />
        <Check label="Preview" checked={hasPreview} onChange={setPreview} />
      </fieldset>
      {hasOriginal && <SimplifyComparison before={doc} after={made} ids={ids} />}
      <p>
        Original: {countPathPoints(doc, ids)} points · Current: {countPathPoints(made, ids)} points
      </p>
      <footer>
        <Button
          data-tip="The fewest points that stay within half a pixel of the original"
          onClick={() => setOptions({ ...options, precision: autoSimplifyPrecision(doc, ids, options) })}
        >
          Auto-Simplify
        </Button>
        <Button onClick={onClose}>Cancel</Button>
        <Button tone="primary" type="submit">
          OK
        </Button>
      </footer>
    </form>
  )
}
export default { id: 'simplify', title: 'Simplify', width: 340, besideWork: true, Body } satisfies DrawDialog
