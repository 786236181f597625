// What the keys of a browser do in a site. All others that the site leaves alone are shortcuts of the application.
import type { GuestPane } from '../../lib/guests/panes.ts'

interface Controls {
  goToAddress(): boolean
  find(): void
}

/** Whether the key is used up. */
export function answerSiteKey(pane: GuestPane, key: string, { goToAddress, find }: Controls): boolean {
  switch (key) {
    // Also with nothing to go back to: whoever presses once too often does not want to leave the desk.
    case 'A-ArrowLeft':
    case 'C-[':
      pane.go('back')
      return true
    case 'A-ArrowRight':
    case 'C-]':
      pane.go('forward')
      return true
    case 'C-r':
    case 'C-S-r':
    case 'F5':
      pane.go('reload')
      return true
    case 'C-l':
    case 'A-d':
    case 'F6':
      return goToAddress()
    case 'C-f':
    case 'F3':
      find()
      return true
    case 'C-p':
      pane.print()
      return true
    case 'C-+':
    case 'C-S-+':
    case 'C-=':
      pane.zoom(1)
      return true
    case 'C--':
      pane.zoom(-1)
      return true
    case 'C-0':
      pane.zoom(0)
      return true
    default:
      return false
  }
}
