// A line that is no question at all: an address, a search for the web, or a desk to go to. It is done at once.
import { readTypedAddress } from '../../../../shared/webAddress/addressIntents.ts'
import { type LauncherAction, runLauncherAction } from '../../lib/services/launcher.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'

const SEARCH = /^(?:search(?: the web)?(?: for)?|google|look up|find online)\s+(.+)$/i
const GO = /^(?:open|go to|goto|take me to|jump to|switch to)\s+(?:the\s+|my\s+)?(.+?)(?:\s+desk)?$/i
const PAGES = ['home', 'tasks', 'calendar', 'files', 'vault']

/** Only what can mean nothing else: "open the doors at nine" is for the assistant. */
export function launcherActionOf(typed: string): LauncherAction | null {
  const text = typed.trim()
  if (!text || text.includes('\n')) return null
  const url = readTypedAddress(text)
  if (url) return { kind: 'url', label: url, url }
  const words = SEARCH.exec(text)?.[1]
  // "Search my notes for …" is a question about the user's own things.
  if (words && !/^(?:my|our|the (?:workspace|desk)|this)\b/i.test(words)) return { kind: 'search', label: 'Search the web', url: words }
  const place = GO.exec(text)?.[1]?.toLowerCase()
  if (!place) return null
  const desk = useNodeStore
    .getState()
    .nodes.find(({ kind, archived, title }) => kind === 'task' && !archived && title.trim().toLowerCase() === place)
  if (desk) return { kind: 'goto', label: desk.title, url: desk.id, target: { kind: 'desk', id: desk.id } }
  return PAGES.includes(place) ? { kind: 'goto', label: place, url: place, target: { kind: 'page', id: place } } : null
}

export function launch(action: LauncherAction) {
  if (action.target?.kind === 'desk') useNodeStore.getState().setActive(action.target.id)
  runLauncherAction(action)
}
