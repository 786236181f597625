// The click for each letter, wherever one writes, and the silence while one works in a widget.
import { useWidgetStore } from '../stores/widgets.ts'
import { useViewStore } from '../view/viewStore.ts'
import { setActiveSoundWidget } from './preferences.ts'
import { playTypingClick } from './sounds.ts'

export function soundWhileTyping(): () => void {
  const onInput = (event: Event) => {
    // Pasted and replaced text is no typing, and neither is what a program writes.
    if (
      event instanceof InputEvent &&
      event.isTrusted &&
      /^(?:insertText|insertCompositionText|insertParagraph|insertLineBreak|delete)/.test(event.inputType)
    ) {
      playTypingClick()
    }
  }
  const tellWidget = () =>
    setActiveSoundWidget(useViewStore.getState().view.kind === 'task' ? useWidgetStore.getState().activeWidgetId : null)
  tellWidget()
  addEventListener('input', onInput, true)
  const endings = [useWidgetStore.subscribe(tellWidget), useViewStore.subscribe(tellWidget)]
  return () => {
    removeEventListener('input', onInput, true)
    for (const end of endings) end()
  }
}
