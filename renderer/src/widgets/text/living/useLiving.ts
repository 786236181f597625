// What a living page and a living doc have in common: a brief, the text written from it, and when.
import type { Widget } from '../../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { dropAnswer, regenerate, useLivingWork } from './regenerate.ts'

const SOON = 50

export function useLiving(widget: Pick<Widget, 'id' | 'kind' | 'livingQuery' | 'livingPaused'>) {
  const { id } = widget
  const update = (patch: Partial<Widget>) => useWidgetStore.getState().update(id, patch)
  return {
    ...useLivingWork(id),
    regenerate: () => regenerate(widget),
    togglePause: () => update({ livingPaused: !widget.livingPaused }),
    async setQuery(text: string, more: Partial<Widget> = {}) {
      const livingQuery = text.trim()
      if (!livingQuery || livingQuery === widget.livingQuery) return
      dropAnswer(id)
      await update({ ...more, livingQuery })
      setTimeout(() => void regenerate(widget), SOON)
    },
  }
}
