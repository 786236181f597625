// A paint in a strip: its colour and name, and the editor below. And the chip that shows the paints while another tab is open.
import type { ReactNode } from 'react'
import type { DrawPaint, DrawSwatch } from '../../../../shared/draw/doc/types.ts'
import { paintToCss, resolvePaint } from '../../../../shared/draw/render/paint.ts'
import { BarColorSwatch } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { useDraw } from '../shell/controls.tsx'
import { useOnePress } from './onePress.ts'
import { DrawPaintEditor } from './PaintEditor.tsx'
import styles from './paint.module.css'
import { currentFill, currentStroke } from './selectionReads.ts'

/** As the ground of an element; nothing for no paint. */
export function shownPaint(paint: DrawPaint | undefined, swatches: readonly DrawSwatch[]): string | undefined {
  const own = paint && resolvePaint({ swatches }, paint)
  return own && own.type !== 'none' ? paintToCss(own) : undefined
}

interface DrawPaintControlProps {
  editor: DrawEditor
  label: string
  paint: DrawPaint
  icon: string
  testid: string
  disabledReason?: string | undefined
  semantic?: string
  onChange: (paint: DrawPaint) => void
  /** Below the paint, in the same popover. */
  children?: ReactNode
}
export function DrawPaintControl({
  editor,
  label,
  paint,
  icon,
  testid,
  disabledReason,
  semantic,
  onChange,
  children,
}: DrawPaintControlProps) {
  const swatches = useDraw(editor, (state) => state.doc.swatches)
  const press = useOnePress(editor)
  const plain = resolvePaint({ swatches }, paint)
  return (
    <BarColorSwatch
      icon={icon}
      label={label}
      testid={testid}
      showLabel
      value={plain.type === 'solid' ? plain.color : undefined}
      swatch={shownPaint(paint, swatches)}
      palette={[]}
      {...(disabledReason && { disabled: true, disabledReason })}
      {...(semantic && { semantic })}
      onChange={() => undefined}
      popover={() => (
        <div {...press.whole}>
          <DrawPaintEditor paint={paint} onChange={(next) => press.change(() => onChange(next))} />
          {children}
        </div>
      )}
    />
  )
}

export function FillStrokeChip({ editor, onOpen }: { editor: DrawEditor; onOpen: () => void }) {
  const fill = useDraw(editor, currentFill)
  const stroke = useDraw(editor, currentStroke)
  const swatches = useDraw(editor, (state) => state.doc.swatches)
  const styleOf = (paint: DrawPaint | undefined) => {
    const background = shownPaint(paint, swatches)
    return background && { style: { background } }
  }
  return (
    <button
      type="button"
      aria-label="Fill and stroke: open Home"
      data-tip="Fill and stroke (Home tab)"
      data-testid="draw-paints-chip"
      className={styles.chip}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onOpen}
    >
      <i className={styles.line} {...styleOf(stroke?.paint)} />
      <i className={styles.fill} {...styleOf(fill)} />
    </button>
  )
}
