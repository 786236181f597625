// Things drawn by hand, and forms of the user's own.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { readCustomBlock } from './formBlock.ts'
import { ShapeGraphic } from './ShapeGraphic.tsx'
import { isOpen, readShape } from './shapes.ts'
import styles from './sketch.module.css'

const ShapePreview: WidgetKindBody['preview'] = ({ widget }) => {
  const shape = readShape(widget.content)
  return (
    <div className={styles.shapeBody} data-open={isOpen(shape.shape) || undefined}>
      <ShapeGraphic {...shape} />
      {shape.label && <span className={styles.label}>{shape.label}</span>}
    </div>
  )
}
const FormPreview: WidgetKindBody['preview'] = ({ widget }) => (
  <ul className={styles.rest}>
    {readCustomBlock(widget.content).fields.map(({ id, label, value }) => (
      <li key={id}>
        {label} <b>{value === true ? '✓' : value}</b>
      </li>
    ))}
  </ul>
)

export const kinds: WidgetKindBody[] = [
  { kind: 'scratchpad', load: () => import('./ScratchpadWidget.tsx') },
  { kind: 'diagram', load: () => import('./DiagramWidget.tsx') },
  { kind: 'shape', load: () => import('./ShapeWidget.tsx'), preview: ShapePreview },
  { kind: 'custom-block', load: () => import('./CustomBlockWidget.tsx'), preview: FormPreview },
]
