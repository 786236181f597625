import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'
import { readLocation } from './location.ts'

const PlacePreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { label, query } = readLocation(widget.content)
  return <GlyphContent widget={widget} label={label || query || undefined} />
}

export const kinds: WidgetKindBody[] = [
  { kind: 'location-map', load: () => import('./LocationMapWidget.tsx'), preview: PlacePreview, inline: 'full' },
]
