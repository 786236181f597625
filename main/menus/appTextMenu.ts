// Right-clicks on text in the application's own window.
import { type TextMenuAction, textMenu } from '../../bridge/families/textMenu.ts'
import { tellWindow } from '../calls/events.ts'
import { pasteInto } from '../clipboard/paste.ts'
import { type AppWindow, type MenuClick, platform } from '../platform/contract.ts'
import { buildAppTextMenu, readOffers } from './textEntries.ts'

async function run(window: AppWindow, id: string, click: MenuClick): Promise<void> {
  if (window.gone) return
  const tell = (action: TextMenuAction['action']) =>
    tellWindow(window, textMenu.onAction, {
      action,
      selectionText: click.selection,
      isEditable: click.editable,
      ...(click.frame && { frameId: click.frame }),
    })
  if (id === 'ask-assist') tell('askAssist')
  else if (id === 'save-snippet') tell('saveSnippet')
  else if (id === 'add-to-dictionary') await platform().system.learnWord(click.misspelled)
  else if (id === 'paste') await pasteInto({ window })
  else if (id.startsWith('spelling:')) await window.replaceWord(id.slice('spelling:'.length))
  else await window.edit(id as 'cut' | 'copy' | 'paste-plain' | 'select-all')
}

async function answer(window: AppWindow, click: MenuClick): Promise<void> {
  const entries = buildAppTextMenu(click, readOffers(click.offers, click.selection), platform().host.os)
  if (!entries.length || window.gone) return
  const chosen = await window.showMenu(entries, { x: click.x, y: click.y })
  if (chosen) await run(window, chosen, click)
}

export function attachAppTextMenu(window: AppWindow): void {
  window.onMenuWanted((click) => {
    answer(window, click).catch((error) => console.error('[text-menu] failed:', error))
  })
}
