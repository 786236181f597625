// A widget as a small still picture of itself, for docks, lists and miniatures of a desk.
import type { CSSProperties } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import { toneStyle } from '../kit/tones.ts'
import { widgetDisplayTitle } from '../widgetFrame/lookups.ts'
import { findWidgetKind } from '../widgetKinds.ts'
import { RestContent } from './RestContent.tsx'
import styles from './WidgetKindPreview.module.css'

/** Fills the element around it. Draw it at the widget's own size and scale that element. */
export function WidgetKindPreview({ widget }: { widget: Widget }) {
  const kind = findWidgetKind(widget.kind)
  const isSticky = widget.kind === 'sticky'
  const paper = isSticky && widget.color ? ({ '--paper': widget.color } as CSSProperties) : undefined
  return (
    <div className={join(styles.card, isSticky && styles.sticky)} style={paper} inert>
      {!isSticky && (
        <div className={styles.head}>
          <SymbolIcon name={kind?.icon ?? 'apps'} size={16} style={toneStyle(kind?.tone)} />
          <span>{widgetDisplayTitle(widget)}</span>
        </div>
      )}
      <div className={styles.content}>
        <RestContent widget={widget} />
      </div>
    </div>
  )
}
export { WidgetKindPreview as WidgetPreview }
