// Cut, copy and paste as menus ask for them: on whatever has the keyboard.
import { pastedFiles } from '../../bridge/families/pastedFiles.ts'
import { tellWindow } from '../calls/events.ts'
import { type AppWindow, type Guest, platform } from '../platform/contract.ts'
import { copiedFilePaths, readCopiedFiles } from './copiedFiles.ts'

/** Copied files reach the application's own window with their contents; a guest page always gets its ordinary paste. */
export async function pasteInto(target: { window: AppWindow } | { guest: Guest }): Promise<void> {
  if ('guest' in target) {
    if (!target.guest.gone) await target.guest.edit('paste')
    return
  }
  const { window } = target
  if (window.gone) return
  const paths = await copiedFilePaths()
  if (window.gone) return
  if (!paths.length) return window.edit('paste')
  tellWindow(window, pastedFiles.onPaste, await readCopiedFiles(paths))
}

export async function editAction(action: 'cut' | 'copy' | 'paste', clicked?: AppWindow): Promise<void> {
  const window = platform().windows.focused() ?? clicked
  if (!window || window.gone) return
  const guest = window.focusedGuest()
  if (action === 'paste') await pasteInto(guest ? { guest } : { window })
  else await (guest ?? window).edit(action)
}
