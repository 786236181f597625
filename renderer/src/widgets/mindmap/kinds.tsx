// Ideas that branch out.
import { readMindMapContent } from '../../../../shared/mindmap/content.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlimpseContent } from '../../lib/widgetPreview/GlimpseContent.tsx'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'

const MOST = 12

const MindMapPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { label, children } = readMindMapContent(widget.content).root
  if (!children.length) return <GlyphContent widget={widget} label={label} />
  const below = children.slice(0, MOST).map((child) => ({ text: `– ${child.label}` }))
  return <GlimpseContent glimpse={{ form: 'text', lines: [{ text: label, isHead: true }, ...below] }} />
}

export const kinds: WidgetKindBody[] = [
  { kind: 'mindmap', load: () => import('./MindMapWidget.tsx'), preview: MindMapPreview, hasOwnAi: true },
]
