// The window's part in the menu of selected text: what it offers, and what is done when that is chosen.
import type { TextMenuAction } from '../../../../bridge/families/textMenu.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { snippetLibrary } from '../../lib/services/snippets.ts'
import { widgetById } from '../../lib/stores/widgets.ts'

/** The widget on which the words were marked. */
let source: string | undefined
let selectedBefore = true
/** Where they stand. */
let place: Element | null | undefined

/** A right-click on a word marks it by itself. Who did not mark anything has not asked for a menu. */
function onPress({ button, target }: PointerEvent) {
  if (button !== 2) return
  selectedBefore = getSelection()?.isCollapsed === false
  source = target instanceof Element ? target.closest<HTMLElement>('[data-widget-id]')?.dataset.widgetId : undefined
}

function offers() {
  place = getSelection()?.anchorNode?.parentElement
  return { askAssist: !!assistant(), saveSnippet: !!snippetLibrary()?.keepText, selectedBefore }
}

async function carryOut({ action, selectionText: text }: TextMenuAction) {
  if (!text.trim()) return
  const widgetKind = widgetById(source ?? '')?.kind
  if (action === 'askAssist') await assistant()?.ask({ text, ...(widgetKind && { widgetId: source, widgetKind }) })
  else await snippetLibrary()?.keepText?.(text, place)
}

export function answerSelectedText() {
  globalThis.__ombrixTextMenuQuery = offers
  addEventListener('pointerdown', onPress, true)
  api.textMenu.onAction((action) => {
    carryOut(action).catch((error) => {
      console.error('[text-menu] a command failed', error)
      showNotice({ text: 'This did not work. Please try again.', icon: 'warning' }, 8000)
    })
  })
}
