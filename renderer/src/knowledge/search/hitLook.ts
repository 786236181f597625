// A found thing looks as it does in the sidebar and on its desk.
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { NAV_SECTIONS } from '../../lib/catalogue/navSections.ts'
import type { Tone } from '../../lib/kit/tones.ts'
import { searchHitIcon, searchHitKindLabel } from '../../lib/services/searchHits.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

const TONES: Readonly<Record<SearchHit['type'], Tone>> = {
  folder: 'teal',
  task: 'sky',
  widget: 'stone',
  'table-row': 'cyan',
  document: 'purple',
  file: 'sky',
  knowledge: 'indigo',
  event: 'violet',
  meeting: 'violet',
  sign: 'teal',
  mail: 'rose',
  'work-item': 'amber',
}

export function lookOfHit(hit: SearchHit): { icon: string; tone: Tone; label: string } {
  const kind = hit.type === 'widget' ? findWidgetKind(hit.widgetKind ?? '') : null
  const app = hit.type === 'document' ? NAV_SECTIONS.office.find(({ docType }) => docType === hit.docType) : null
  const known = kind ?? app
  return {
    icon: known?.icon ?? searchHitIcon(hit),
    tone: known?.tone ?? TONES[hit.type],
    label: kind?.label ?? searchHitKindLabel(hit),
  }
}
