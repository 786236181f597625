// What the dialogs for transforms have in common: the preview, a copy in the place of the object itself, and why it cannot be.
import { type ReactNode, useEffect, useMemo } from 'react'
import type { DrawDocV2, DrawMatrix, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { editableSelection, selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import type { DrawEditor } from '../core/editor.ts'
import { aboutPoint, applyMatrixTransform, prepareTransform, refPointOf, type TransformOrigin } from '../transform/apply.ts'
import { patchTransformPrefs, useTransformPrefs } from '../transform/prefs.ts'
import { useShownPreview } from '../transform/preview.ts'
import styles from './dialogs.module.css'

const NO_PATTERNS = 'Nothing to transform: Transform Patterns has nothing to act on, because OmbrixDraw has no pattern fills yet.'
const PATTERNS_TIP = 'OmbrixDraw has no pattern fills yet, so there are no patterns to transform. Gradients always follow the art.'

export interface Planned {
  doc: DrawDocV2
  error?: string | undefined
}
interface TransformFrameProps {
  editor: DrawEditor
  onClose: () => void
  plan: (doc: DrawDocV2) => Planned
  /** False when nothing came of it: the status line says why. */
  apply: (copy: boolean) => boolean
  /** What the plan goes by. */
  values: readonly unknown[]
  /** Strokes and corners may grow along. */
  scales?: boolean
  children: ReactNode
}

export function TransformFrame({ editor, onClose, plan, apply, values, scales = false, children }: TransformFrameProps) {
  const prefs = useTransformPrefs()
  const { base, show } = useShownPreview(editor)
  const { preview, scaleCorners, scaleStrokes, transformObjects } = prefs
  // biome-ignore lint/correctness/useExhaustiveDependencies: `values` are all that the plan goes by
  const planned = useMemo(() => plan(base), [base, scaleCorners, scaleStrokes, ...values])
  const error = transformObjects ? planned.error : NO_PATTERNS
  const made = preview && error === undefined ? planned.doc : undefined
  useEffect(() => show(made), [show, made])

  const finish = (copy: boolean) => {
    if (error !== undefined) return
    show(undefined)
    if (apply(copy)) onClose()
  }
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault()
        finish(false)
      }}
    >
      {children}
      <fieldset className={styles.options}>
        <legend>Options</legend>
        <Check label="Transform Objects" checked={transformObjects} onChange={(next) => patchTransformPrefs({ transformObjects: next })} />
        <span data-tip={PATTERNS_TIP}>
          <Check label="Transform Patterns" checked={false} disabled onChange={() => undefined} />
        </span>
        {scales && (
          <>
            <Check label="Scale Corners" checked={scaleCorners} onChange={(next) => patchTransformPrefs({ scaleCorners: next })} />
            <Check
              label="Scale Strokes & Effects"
              checked={scaleStrokes}
              onChange={(next) => patchTransformPrefs({ scaleStrokes: next })}
            />
          </>
        )}
      </fieldset>
      {error !== undefined && (
        <p role="status" className={styles.error}>
          {error}
        </p>
      )}
      <footer>
        <Check label="Preview" checked={preview} className={styles.preview} onChange={(next) => patchTransformPrefs({ preview: next })} />
        <Button disabled={error !== undefined} onClick={() => finish(true)}>
          Copy
        </Button>
        <Button onClick={onClose}>Cancel</Button>
        <Button tone="primary" type="submit" disabled={error !== undefined}>
          OK
        </Button>
      </footer>
    </form>
  )
}

export interface DialogOrigin {
  origin: DrawPoint
  record: TransformOrigin
}
/** The point that was put by hand, else the reference point of the selection. */
export function transformDialogOrigin(editor: DrawEditor, props: Readonly<Record<string, unknown>>): DialogOrigin {
  const { origin } = props
  if (isObject(origin)) return { origin: origin as unknown as DrawPoint, record: { kind: 'absolute' } }
  const { refPoint: ref } = useTransformPrefs.getState()
  const box = selectionBounds(editor.doc(), editableSelection(editor.doc(), editor.get().selection))
  return { origin: refPointOf(box ?? { x: 0, y: 0, w: 0, h: 0 }, ref), record: { kind: 'ref', ref } }
}
/** A turn, a scale, a slant or a mirror about that point. */
export const planAbout =
  (editor: DrawEditor, { origin }: DialogOrigin, linear: DrawMatrix) =>
  (doc: DrawDocV2): Planned =>
    prepareTransform(editor, aboutPoint(linear, origin), false, doc)
export function applyAbout(
  editor: DrawEditor,
  { origin, record }: DialogOrigin,
  linear: DrawMatrix,
  label: string,
  copy: boolean,
): boolean {
  const name = copy ? `${label} copy` : label
  return applyMatrixTransform(editor, aboutPoint(linear, origin), { label: name, copy, record, linear })
}
