// The assistant's own place in a widget: what it can do there, and opening it.
import type { Widget } from '../../../../../shared/records/widget.ts'

export interface WidgetAi {
  label: string
  purpose: string
}

/** Null for a widget in which the assistant has nothing to offer; its header then has no button for it. */
export function aiOfWidget(_widget: Pick<Widget, 'kind'>): WidgetAi | null {
  return null
}

export function openWidgetAi(_widgetId: string): void {}
