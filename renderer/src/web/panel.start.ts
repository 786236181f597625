import { guestPanes } from '../lib/guests/panes.ts'
import { provideWebPanel } from '../lib/stores/webPanel.ts'

/** Where the browser shows no sites inside the window, links go on opening in the system's own. */
export function offerWebPanel(): void {
  if (guestPanes.available) provideWebPanel()
}
