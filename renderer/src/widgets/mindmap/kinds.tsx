// Ideas that branch out.
import { readMindMapContent } from '../../../../shared/mindmap/content.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'

const MindMapPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { label, children } = readMindMapContent(widget.content).root
  const below = children.slice(0, 4).map((child) => child.label)
  return <GlyphContent widget={widget} label={[label, ...below].filter(Boolean).join(' · ')} />
}

export const kinds: WidgetKindBody[] = [{ kind: 'mindmap', load: () => import('./MindMapWidget.tsx'), preview: MindMapPreview }]
