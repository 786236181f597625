// How removing a widget from a desk, and deleting it everywhere, are called.
import { isPlaceholderWidgetFileTitle } from '../../../../shared/widgetFiles.ts'

export type RemovalScope = 'desk' | 'delete'

export const countOtherDesks = (instances: readonly { taskId: string }[], deskId: string): number =>
  new Set(instances.map((instance) => instance.taskId).filter((id) => id !== deskId)).size

const desks = (count: number) => `${count} ${count === 1 ? 'desk' : 'desks'}`

export const removeFromDeskHint = (others: number) =>
  others <= 0 ? 'It stays in Files.' : `It stays in Files and on ${others} other ${others === 1 ? 'desk' : 'desks'}.`

export const DELETE_HINT = 'Removes it from every desk and from Files. You can restore it from Trash.'
/** When nobody knows on how many. */
export const REMOVE_ONE_HINT = 'It stays in Files and on any other desk.'
export const REMOVE_MANY_HINT = 'They stay in Files and on any other desk.'
export const DELETE_MANY_HINT = 'Removes them from every desk and from Files. You can restore them from Trash.'

export function deleteEverywhereBody(others: number): string | null {
  if (others <= 0) return null
  const them = others === 1 ? 'it' : 'them'
  return `It is on ${desks(others)} and will be removed from ${them} too. You can restore it from Trash, which puts it back.`
}

export function splitByWidgetFile<T extends { id: string }>(widgets: readonly T[], fileOf: (widget: T) => string | null) {
  const files = widgets.map((widget) => ({ widget, file: fileOf(widget) }))
  return {
    fileIds: [...new Set(files.flatMap(({ file }) => (file ? [file] : [])))],
    deskOnlyIds: files.filter(({ file }) => !file).map(({ widget }) => widget.id),
  }
}

const wording = (name: string, scope: RemovalScope) =>
  scope === 'desk'
    ? { label: `Remove ${name} from this desk`, toast: `Removed ${name} from this desk` }
    : { label: `Delete ${name}`, toast: `Deleted ${name}` }

export function describeWidgetRemoval(widget: { title: string }, scope: RemovalScope, kindLabel?: string | null) {
  const title = isPlaceholderWidgetFileTitle(widget.title) ? '' : widget.title.trim()
  return wording(title ? `“${title}”` : kindLabel ? `${kindLabel} work widget` : 'a work widget', scope)
}

export const describeRemovalOfMany = (count: number, scope: RemovalScope) =>
  wording(`${count} work ${count === 1 ? 'widget' : 'widgets'}`, scope)
