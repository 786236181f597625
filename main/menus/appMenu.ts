// The application's menu bar. Where the system has none that we could fill, the window draws it.
import { app } from '../../bridge/families/app.ts'
import { showTerms, showWhatsNew } from '../../bridge/subscriptions.ts'
import type { MenuItem, Submenu } from '../../shared/menus.ts'
import { tellFrontWindow, tellWindows } from '../calls/events.ts'
import { editAction } from '../clipboard/paste.ts'
import { type AppWindow, platform } from '../platform/contract.ts'
import { checkForUpdates, getCurrentUpdateState } from '../update/updater.ts'
import { item, submenu } from './entries.ts'

export interface MenuFacts {
  mac: boolean
  /** What the application calls itself. */
  name: string
  development: boolean
  /** Where the maker's pages are; without them nothing leads there. */
  site?: string
}

/** The browser acts on these keys itself, on whatever has the focus. */
const shown = (id: string, label: string, shortcut?: string): MenuItem => item(id, label, { shortcut, shownOnly: true })

export function editMenu(mac: boolean): Submenu {
  const remove = shown('delete', 'Delete')
  const all = shown('select-all', 'Select All', 'CommandOrControl+A')
  const first = [shown('undo', 'Undo', 'CommandOrControl+Z'), shown('redo', 'Redo', 'Shift+CommandOrControl+Z')]
  const clipboard = [
    shown('cut', 'Cut', 'CommandOrControl+X'),
    shown('copy', 'Copy', 'CommandOrControl+C'),
    shown('paste', 'Paste', 'CommandOrControl+V'),
  ]
  return submenu(
    'Edit',
    mac
      ? [first, [...clipboard, shown('paste-plain', 'Paste and Match Style', 'Alt+Shift+CommandOrControl+V'), remove, all]]
      : [first, [...clipboard, remove], [all]],
  )
}

export function buildAppMenu({ mac, name, development, site }: MenuFacts): Submenu[] {
  const zoomIn = (shortcut: string, hidden = false) => item('zoom-in', 'Zoom In', { shortcut, hidden })
  const zoomOut = (shortcut: string, hidden = false) => item('zoom-out', 'Zoom Out', { shortcut, hidden })
  const quit = item('quit', mac ? `Quit ${name}` : 'Quit', { shortcut: 'CommandOrControl+Q' })
  return [
    ...(mac ? [submenu(name, [[item('about', `About ${name}`)], [quit]])] : []),
    submenu('File', [mac ? [item('close', 'Close Window', { shortcut: 'CommandOrControl+W' })] : [quit]]),
    editMenu(mac),
    submenu('View', [
      [
        zoomIn('CommandOrControl+='),
        // The shifted plus and the keys of the number pad.
        zoomIn('CommandOrControl+Plus', true),
        zoomIn('CommandOrControl+numadd', true),
        zoomOut('CommandOrControl+-'),
        zoomOut('CommandOrControl+numsub', true),
        item('zoom-reset', 'Actual Size', { shortcut: 'CommandOrControl+0' }),
      ],
      [
        item('full-screen', 'Toggle Full Screen', { shortcut: mac ? 'Control+CommandOrControl+F' : 'F11' }),
        ...(development
          ? [
              item('reload', 'Reload', { shortcut: 'CommandOrControl+R' }),
              item('developer-tools', 'Toggle Developer Tools', { shortcut: mac ? 'Alt+CommandOrControl+I' : 'Shift+CommandOrControl+I' }),
            ]
          : []),
      ],
    ]),
    submenu('Window', [
      [item('minimise', 'Minimise', mac ? { shortcut: 'CommandOrControl+M' } : {}), ...(mac ? [] : [item('close', 'Close')])],
    ]),
    submenu('Help', [
      [item('check-updates', 'Check for Updates...')],
      [...(site ? [item('help', 'Help & Support')] : []), item('whats-new', "What's New"), item('terms', 'Terms of Use')],
    ]),
  ]
}

export const sendZoom = (direction: 'in' | 'out' | 'reset') => tellFrontWindow(app.onZoom, direction)

const say = (title: string, text: string, over: AppWindow) =>
  platform().dialogs.ask({ title, text, buttons: ['OK'], normal: 0, cancel: 0, over })

export async function chooseFromAppMenu(id: string, window: AppWindow, facts: MenuFacts): Promise<void> {
  switch (id) {
    case 'cut':
    case 'copy':
    case 'paste':
      return editAction(id, window)
    case 'undo':
    case 'redo':
    case 'delete':
    case 'select-all':
    case 'paste-plain':
      return (window.focusedGuest() ?? window).edit(id)
    case 'zoom-in':
      return sendZoom('in')
    case 'zoom-out':
      return sendZoom('out')
    case 'zoom-reset':
      return sendZoom('reset')
    case 'full-screen':
    case 'reload':
    case 'developer-tools':
    case 'minimise':
      return window.frame(id)
    case 'close':
      return window.close()
    case 'quit':
      return platform().life.quit()
    case 'check-updates':
      checkForUpdates()
      if (getCurrentUpdateState().kind === 'idle') await say(facts.name, 'This version does not look for updates.', window)
      return
    case 'help':
      if (facts.site) await platform().system.openAddress(new URL('/help', facts.site).href)
      return
    case 'whats-new':
      return tellWindows(showWhatsNew)
    case 'terms':
      return tellWindows(showTerms)
    case 'about':
      await say(facts.name, `Version ${platform().host.version}`, window)
  }
}
