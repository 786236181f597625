// What the entries that are being dragged will be on a desk, in words.
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { currentFilesDrag } from '../drag/drag.ts'
import { decideFileDrop } from './decide.ts'

/** "2 Files, 1 Spreadsheet"; empty when nothing is dragged out of Files. */
export function describeDeskDrop(): string {
  const counts = new Map<string, number>()
  let refused = 0
  for (const ref of currentFilesDrag()?.refs ?? []) {
    const { route, widgetKind } = decideFileDrop(ref, { to: 'desk' })
    const label = findWidgetKind(widgetKind ?? 'file')?.label ?? 'Work widget'
    if (route === 'refuse') refused++
    else counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  const parts = Array.from(counts, ([label, count]) => (count > 1 ? `${count} × ${label}` : label))
  return [parts.join(', '), refused && `${refused} cannot be placed here`].filter(Boolean).join(' · ')
}
