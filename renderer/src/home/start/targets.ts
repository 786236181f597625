// Does what a line of the start box was understood to mean.
import type { Node } from '../../../../shared/records/node.ts'
import type { AddressIntent, TitledTarget } from '../../../../shared/webAddress/addressIntents.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { runLauncherAction } from '../../lib/services/launcher.ts'
import { openDeskById, openDeskOrTask } from '../../lib/services/searchHits.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openWidgetOnDesk } from '../actions/openWidget.ts'
import { type PickerRow, startPages } from './pickerRows.ts'

export function goToTargets(nodes: readonly Node[]): TitledTarget[] {
  const desks = nodes.filter(({ kind, archived }) => kind === 'task' && !archived)
  return [
    ...startPages().map((page) => ({ kind: 'page' as const, ...page })),
    ...desks.map(({ id, title }) => ({ kind: 'desk' as const, id, title: title || 'Untitled desk' })),
    ...useDocumentsStore.getState().list.flatMap(({ id, title }) => (title.trim() ? [{ kind: 'document' as const, id, title }] : [])),
  ]
}

export function runStartTarget(intent: Exclude<AddressIntent, { kind: 'ask' }>) {
  if (intent.kind !== 'goto') return runLauncherAction({ ...intent, label: '' })
  const { target } = intent
  if (target.kind === 'desk') return openDeskOrTask(target.id)
  runLauncherAction({ kind: 'goto', label: target.title, url: target.id, target })
}

export const searchWeb = (query: string) => runStartTarget({ kind: 'search', url: query })

/** False: nobody has taken it, and it must stay in the field. */
export function askFromHome(text: string): boolean {
  if (!assistant()?.begin?.(text)) return false
  // The question is about no desk, and its answer needs room.
  useNodeStore.getState().setActive(null)
  useViewStore.getState().goOmbrix()
  return true
}

export function openPickerRow({ type, id, taskId }: PickerRow): void {
  const view = useViewStore.getState()
  const pages: Partial<Record<string, () => void>> = {
    tasks: view.goAllTasks,
    calendar: view.goCalendar,
    files: view.goFiles,
    vault: view.goVault,
  }
  if (type === 'page') pages[id]?.()
  else if (type === 'task') openDeskOrTask(id)
  else if (type === 'folder') view.goProject(id)
  else if (type === 'document') view.goDocument(id)
  else if (type === 'file') view.goFiles({ entryId: id })
  else if (type === 'knowledge') view.goKnowledge(id)
  else if (taskId && type === 'widget') openWidgetOnDesk(taskId, id)
  else if (taskId) openDeskById(taskId)
}
