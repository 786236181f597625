// Things drawn by hand, and forms of the user's own.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlimpseContent } from '../../lib/widgetPreview/GlimpseContent.tsx'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'
import { readDiagram } from './boxes.ts'
import { readCustomBlock } from './formBlock.ts'
import { ShapeGraphic } from './ShapeGraphic.tsx'
import { inkOn, isOpen, readShape } from './shapes.ts'
import styles from './sketch.module.css'
import { extentOf, readScratchpad } from './strokes.ts'

const ShapePreview: WidgetKindBody['preview'] = ({ widget }) => {
  const shape = readShape(widget.content)
  return (
    <div className={styles.shapeBody} data-open={isOpen(shape.shape) || undefined} style={inkOn(shape)}>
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

/** Lines are enough for a small picture: outlines that follow the pressure of the pen take a hundred times as long. */
const SketchPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { strokes } = readScratchpad(widget.content)
  if (!strokes.some(({ points }) => points.length)) return <GlyphContent widget={widget} />
  const { width, height } = extentOf(strokes)
  return (
    <svg className={styles.strokes} viewBox={`0 0 ${width + 10} ${height + 10}`} aria-hidden="true">
      {strokes.map(({ points, color, size }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: strokes have no names, and stay in their order
        <polyline key={at} points={points.map(([x, y]) => `${x},${y}`).join(' ')} stroke={color} strokeWidth={size} />
      ))}
    </svg>
  )
}
const BOX = { width: 120, height: 48 }
const DiagramPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { nodes, edges } = readDiagram(widget.content)
  if (!nodes.length) return <GlyphContent widget={widget} />
  const boxes = nodes.map(({ position, width = BOX.width, height = BOX.height, data: { label, color } }) => ({
    ...position,
    width,
    height,
    label,
    color,
  }))
  const middleOf = (id: string): [number, number] => {
    const box = boxes[nodes.findIndex((node) => node.id === id)]
    return box ? [box.x + box.width / 2, box.y + box.height / 2] : [0, 0]
  }
  const lines = edges.map(({ source, target }): [number, number, number, number] => [...middleOf(source), ...middleOf(target)])
  return <GlimpseContent glimpse={{ form: 'boxes', boxes, lines }} />
}

export const kinds: WidgetKindBody[] = [
  { kind: 'scratchpad', load: () => import('./ScratchpadWidget.tsx'), preview: SketchPreview },
  { kind: 'diagram', load: () => import('./DiagramWidget.tsx'), preview: DiagramPreview },
  { kind: 'shape', load: () => import('./ShapeWidget.tsx'), preview: ShapePreview },
  { kind: 'custom-block', load: () => import('./CustomBlockWidget.tsx'), preview: FormPreview },
]
