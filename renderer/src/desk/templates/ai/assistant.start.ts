import { provideAssistantHands } from '../../../lib/services/assistantHands.ts'
import { widgetById } from '../../../lib/stores/widgets.ts'
import { aiOfWidget, startWidgetAi } from './widgetAi.ts'

/** The assistant hands wishes about what a widget shows to the widget's own AI. */
export function offerWidgetAiToAssistant(): void {
  provideAssistantHands({
    askWidgetAi(widgetId, intent) {
      const widget = widgetById(widgetId)
      if (!widget || !aiOfWidget(widget)) return false
      startWidgetAi(widget, intent)
      return true
    },
  })
}
