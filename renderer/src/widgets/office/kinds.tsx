// Widgets that hold an office document.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

const load = async () => ({ default: (await import('../../documents/index.ts')).OfficeDocWidget })

export const kinds: WidgetKindBody[] = [{ kind: ['doc', 'sheet', 'slides', 'map', 'design', 'draw'], load }]
