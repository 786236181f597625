// A found thing looks as it does in the sidebar and on its desk.
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { NAV_SECTIONS } from '../../lib/catalogue/navSections.ts'
import type { Tone } from '../../lib/kit/tones.ts'
import { searchHitIcon, searchHitKindLabel, searchHitTone } from '../../lib/services/searchHits.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

export function lookOfHit(hit: Pick<SearchHit, 'type' | 'widgetKind' | 'docType'> & { id?: string }): {
  icon: string
  tone: Tone
  label: string
} {
  const kind = hit.type === 'widget' ? findWidgetKind(hit.widgetKind ?? '') : null
  const app = hit.type === 'document' ? NAV_SECTIONS.office.find(({ docType }) => docType === hit.docType) : null
  const known = kind ?? app
  return {
    icon: known?.icon ?? searchHitIcon(hit),
    tone: known?.tone ?? searchHitTone(hit),
    label: kind?.label ?? searchHitKindLabel(hit),
  }
}
