// Carries out a chosen row of a web page's menu on the page that was clicked. What needs the workspace goes to the window.
import { contextMenu } from '../../bridge/families/contextMenu.ts'
import { type DeskTarget, type WebMenuCommand, webMenu } from '../../bridge/families/webMenu.ts'
import { webview } from '../../bridge/families/webview.ts'
import { tellWindow } from '../calls/events.ts'
import { pasteInto } from '../clipboard/paste.ts'
import { type Guest, type MenuClick, platform } from '../platform/contract.ts'
import { hasText, isWebAddress } from './entries.ts'
import { copyPicture, savePicture } from './pictures.ts'

type WithoutPage<T> = T extends unknown ? Omit<T, 'pageUrl' | 'pageTitle'> : never

export const copyText = (text: string) => platform().clipboard.write([{ type: 'text/plain', bytes: new TextEncoder().encode(text) }])

export async function runWebItem(guest: Guest, id: string, click: MenuClick): Promise<void> {
  if (guest.gone) return
  const text = click.selection.trim()
  const tell = (command: WithoutPage<WebMenuCommand>) =>
    tellWindow(guest.window, webMenu.onCommand, { ...command, pageUrl: guest.address(), pageTitle: guest.title() } as WebMenuCommand)
  const colon = id.indexOf(':')
  const rest = id.slice(colon + 1)

  switch (colon < 0 ? id : id.slice(0, colon)) {
    case 'spelling':
      return guest.replaceWord(rest)
    case 'desk': {
      const [target, ...desk] = rest.split(':') as [DeskTarget, ...string[]]
      const subject = subjectOf(target, click, guest)
      if (subject) tell({ command: 'add-to-desk', target, desk: desk.join(':'), ...subject })
      return
    }
    case 'ai':
      if (text) tell({ command: 'ai', ai: rest, text })
      return
    case 'ask-assist':
      if (text) tell({ command: 'ask-assist', text })
      return
    case 'back':
    case 'forward':
    case 'reload':
      return guest.go(id as 'back' | 'forward' | 'reload')
    case 'open-link':
      if (isWebAddress(click.link)) await guest.load(click.link)
      return
    case 'open-link-widget':
      return tellWindow(guest.window, webview.onLinkClicked, { sourceWebContentsId: guest.id, url: click.link })
    case 'open-link-external':
      if (isWebAddress(click.link)) await platform().system.openAddress(click.link)
      return
    case 'copy-link':
      return copyText(click.link)
    case 'copy-image-address':
    case 'copy-video-address':
      return copyText(click.source)
    case 'save-image':
      return savePicture(guest, click.source)
    case 'copy-image':
      return copyPicture(guest, click.source)
    case 'cut':
    case 'copy':
    case 'select-all':
      return guest.edit(id as 'cut' | 'copy' | 'select-all')
    case 'paste':
      return pasteInto({ guest })
    case 'paste-plain':
      return guest.edit('paste-plain')
    case 'inspect':
      return guest.inspect()
    case 'add-to-dictionary':
      return platform().system.learnWord(click.misspelled)
    case 'more-desk':
      return tellWindow(guest.window, contextMenu.onWebviewContextMenu, {
        webContentsId: guest.id,
        ...(await guest.pointInWindow(click)),
        ...(click.selection && { selectionText: click.selection }),
        ...(click.link && { linkURL: click.link }),
        ...(click.source && { srcURL: click.source }),
        mediaType: click.media,
      })
  }
}

/** What is added to the desk; null when it is nothing that can be. */
function subjectOf(target: DeskTarget, click: MenuClick, guest: Guest): { text: string } | { url: string } | null {
  if (target === 'selection') return hasText(click.selection) ? { text: click.selection.trim() } : null
  if (target === 'image') return click.source ? { url: click.source } : null
  const url = target === 'video' ? click.source : target === 'link' ? click.link : guest.address()
  // A video without an address of its own brings the page that shows it.
  return isWebAddress(url) ? { url } : target === 'video' ? { url: '' } : null
}
