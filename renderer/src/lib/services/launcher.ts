// Does what a typed line was understood to mean: an address, a search, or a place to go to.
import { searchAddress } from '../../../../shared/webAddress/searchEngines.ts'
import { useWebPanel } from '../stores/webPanel.ts'
import { useViewStore } from '../view/viewStore.ts'

export interface LauncherAction {
  kind: 'url' | 'search' | 'goto' | 'ask'
  label: string
  /** The address, the words to search for, or the id of the place. */
  url: string
  target?: { kind: 'page' | 'desk' | 'document'; id: string }
}

/** Asking the assistant is the caller's own: that does nothing here. */
export function runLauncherAction({ kind, url, target }: LauncherAction) {
  const { openWeb, engine } = useWebPanel.getState()
  if (kind === 'url' && url) openWeb(url, { expanded: true })
  if (kind === 'search' && url.trim()) openWeb(searchAddress(url, engine), { expanded: true })
  if (kind !== 'goto') return
  const { goTask, goDocument, goHome, goAllTasks, goCalendar, goFiles, goVault } = useViewStore.getState()
  if (target?.kind === 'desk') return goTask(target.id)
  if (target?.kind === 'document') return goDocument(target.id)
  const pages: Record<string, () => void> = { home: goHome, tasks: goAllTasks, calendar: goCalendar, files: goFiles, vault: goVault }
  pages[target?.id ?? url]?.()
}
