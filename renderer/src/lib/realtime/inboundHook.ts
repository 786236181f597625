// What another service posts to a widget's address is put into the widget, when its desk is open.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { useWidgetStore } from '../stores/widgets.ts'

export function deliverToWidget({ targetKind, targetId, payload }: Record<string, unknown>): void {
  if (targetKind !== 'widget' || typeof targetId !== 'string') return
  const { widgets, update } = useWidgetStore.getState()
  const widget = widgets.find(({ id }) => id === targetId)
  if (widget?.kind !== 'inbound-hook') return
  const content = parseJson(widget.content)
  void update(targetId, { content: JSON.stringify({ ...(isObject(content) ? content : {}), lastPayload: payload ?? '' }) })
}
