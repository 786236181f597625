import { useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { isBorrowed } from '../../lib/kit/focusBack.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { mergeFields } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import { useKeptCaret } from '../kit/useKeptCaret.ts'
import { ShapeGraphic } from './ShapeGraphic.tsx'
import { inkOn, isOpen, readShape, SHAPES, type ShapeContent, type ShapeName } from './shapes.ts'
import styles from './sketch.module.css'

const FORM = { read: readShape, write: (shape: ShapeContent) => JSON.stringify(shape), merge: mergeFields, delay: 250, hasSteps: true }

function LabelField({ label, onChange, onDone }: { label: string; onChange: (label: string) => void; onDone: () => void }) {
  const field = useRef<HTMLInputElement>(null)
  useKeptCaret(field, label)
  return (
    <input
      ref={field}
      // biome-ignore lint/a11y/noAutofocus: the press that opened it asked to type
      autoFocus
      className={styles.label}
      aria-label="Label"
      value={label}
      onChange={(event) => onChange(event.target.value)}
      onBlur={(event) => isBorrowed(event) || onDone()}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter' || event.key === 'Escape') onDone()
      }}
    />
  )
}

export default function ShapeWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const [content, change] = useDraft(widget, FORM)
  const [naming, setNaming] = useState(false)
  const { shape, label, fill, stroke, strokeWidth } = content
  const set = (part: Partial<ShapeContent>) => change((now) => ({ ...now, ...part }))
  const done = () => setNaming(false)
  return (
    <WidgetBodyFrame widget={widget} inline={inline} flush>
      <div className={styles.shapeBody} data-open={isOpen(shape) || undefined} style={inkOn(content)}>
        <ShapeGraphic {...content} />
        {naming ? (
          <LabelField label={label} onChange={(next) => set({ label: next })} onDone={done} />
        ) : editable ? (
          <button
            type="button"
            className={styles.label}
            data-empty={!label || undefined}
            aria-label={label ? 'Edit label' : 'Add a label'}
            data-opens-text
            onClick={() => setNaming(true)}
          >
            {label || '+ label'}
          </button>
        ) : (
          label && <span className={styles.label}>{label}</span>
        )}
        {editable && (
          <div className={styles.floating} role="toolbar" aria-label="Shape" onPointerDown={(event) => event.stopPropagation()}>
            <select aria-label="Shape" value={shape} onChange={(event) => set({ shape: event.target.value as ShapeName })}>
              {Object.entries(SHAPES).map(([name, text]) => (
                <option key={name} value={name}>
                  {text}
                </option>
              ))}
            </select>
            {!isOpen(shape) && (
              <input type="color" aria-label="Fill" data-tip="Fill" value={fill} onChange={(event) => set({ fill: event.target.value })} />
            )}
            <input
              type="color"
              aria-label="Stroke"
              data-tip="Stroke"
              value={stroke}
              onChange={(event) => set({ stroke: event.target.value })}
            />
            <SymbolIcon name="line_weight" size={16} />
            <input
              type="range"
              aria-label="Stroke width"
              min={0}
              max={8}
              value={strokeWidth}
              onChange={(event) => set({ strokeWidth: Number(event.target.value) })}
            />
          </div>
        )}
      </div>
    </WidgetBodyFrame>
  )
}
