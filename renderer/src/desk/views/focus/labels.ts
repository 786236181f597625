// What panes and groups are called.
import type { PaneSource } from '../../../../../shared/records/focus.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { findWidgetKind, widgetName } from '../../../lib/widgetKinds.ts'
import type { FocusGroup } from './focusStore.ts'

export const CHROME = { add: { label: 'Add', icon: 'add' }, chat: { label: 'AI Chat', icon: 'smart_toy' } } as const

export const widgetLabel = (widget: Widget | undefined): string => (widget ? widgetName(widget) : 'Work widget')

const widgetOf = (source: PaneSource, widgets: readonly Widget[]) =>
  source.type === 'widget' ? widgets.find(({ id }) => id === source.widgetId) : undefined

export function describeSource(source: PaneSource, widgets: readonly Widget[]): { title: string; icon: string } {
  if (source.type === 'meet') return { title: 'OmbrixCall', icon: 'videocam' }
  if (source.type === 'chrome') return { title: CHROME[source.tab].label, icon: CHROME[source.tab].icon }
  const widget = widgetOf(source, widgets)
  return { title: widgetLabel(widget), icon: findWidgetKind(widget?.kind ?? '')?.icon ?? 'apps' }
}

export function describeCluster({ panes }: Pick<FocusGroup, 'panes'>, widgets: readonly Widget[]): string {
  const names = panes.map(({ source }) => describeSource(source, widgets).title)
  const first = names.slice(0, 2).join(' + ')
  return names.length > 2 ? `${first} +${names.length - 2}` : first
}
