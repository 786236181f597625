import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

export const kinds: WidgetKindBody[] = [{ kind: 'location-map', load: () => import('./LocationMapWidget.tsx'), inline: 'full' }]
