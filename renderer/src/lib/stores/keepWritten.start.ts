// Tables, sheets and documents on a desk keep their words elsewhere than their widget: that somebody writes in one is seen by the keys.
import { noteWriting } from '../drafts.ts'

export function watchWriting(): void {
  const note = ({ target }: Event) => {
    const widget = target instanceof Element ? target.closest<HTMLElement>('[data-widget-id]')?.dataset.widgetId : undefined
    if (widget) noteWriting(widget)
  }
  addEventListener('input', note, true)
}
