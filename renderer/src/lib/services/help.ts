// The guides: on the web where the build names a help centre, else in the window's own dialog.
import { askWindow } from '../view/windowEvents.ts'

const helpCentre: string | undefined = import.meta.env.VITE_HELP_URL

export const hasGuides = Boolean(helpCentre)
/** What opens, for the words beside the buttons. */
export const helpWords = hasGuides
  ? 'Open the OmbrixDesk help centre in your browser — guides for every feature'
  : 'Search, keyboard shortcuts, backups and tours'

export function openHelp(): void {
  if (helpCentre) window.open(helpCentre, '_blank', 'noopener')
  else askWindow('zv:help', undefined)
}
