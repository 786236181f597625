// Edits of a mind map that can be undone. Undoing takes back the one edit on what is there now, and leaves later work alone.
import { create } from 'zustand'
import {
  findIdea,
  isUnnamed,
  type MindMapContent,
  type MindMapNode,
  parentOfIdea,
  readMindMapContent,
  removeIdea,
  replaceIdea,
} from '../../../../shared/mindmap/content.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { storedWidget } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'

type Change = (change: (map: MindMapContent) => MindMapContent) => void

type Choice = Pick<MindMapContent, 'selectedId' | 'viewRootId'>
/** By widget, what is chosen here: in a shared map, what others choose must not take somebody's words to another idea. */
export const useChoices = create<Partial<Record<string, Choice>>>(() => ({}))
export const choose = (widgetId: string, { selectedId, viewRootId }: Choice) =>
  useChoices.setState({ [widgetId]: { selectedId, viewRootId } })

/** What is gone meanwhile is no longer chosen. */
export function withChoice(map: MindMapContent, { selectedId, viewRootId }: Choice): MindMapContent {
  const isThere = (id: string | null) => id === null || findIdea(map.root, id) !== undefined
  return {
    ...map,
    selectedId: isThere(selectedId) ? selectedId : map.selectedId,
    viewRootId: isThere(viewRootId) ? viewRootId : map.viewRootId,
  }
}

/** The last one is selected where another idea goes away. */
export function withoutIdeas(map: MindMapContent, ids: readonly string[]): MindMapContent {
  const first = ids[0]
  const above = first === undefined ? undefined : parentOfIdea(map.root, first)
  const root = ids.reduce(removeIdea, map.root)
  const isThere = (id: string | null) => id === null || findIdea(root, id) !== undefined
  return {
    ...map,
    root,
    selectedId: isThere(map.selectedId) ? map.selectedId : ((above && findIdea(root, above.id)?.id) ?? root.id),
    viewRootId: isThere(map.viewRootId) ? map.viewRootId : root.id,
  }
}

/** Under the top when the idea above is gone. */
export function withIdeas(map: MindMapContent, parentId: string, at: number, ideas: readonly MindMapNode[]): MindMapContent {
  const parent = findIdea(map.root, parentId) ?? map.root
  const root = replaceIdea(map.root, parent.id, (idea) => ({
    ...idea,
    children: [...idea.children.slice(0, at), ...ideas, ...idea.children.slice(at)],
  }))
  return { ...map, root, selectedId: ideas[0]?.id ?? map.selectedId }
}

/** Also when the widget is not on the screen. */
async function changeStored(widgetId: string, change: (map: MindMapContent) => MindMapContent) {
  await flushDrafts(widgetId)
  const widget = await storedWidget(widgetId)
  if (!widget) return
  const map = change(readMindMapContent(widget.content))
  choose(widgetId, map)
  await useWidgetStore.getState().update(widgetId, { content: JSON.stringify(map) })
}

/** A new idea and its first name are one step. */
const namingStep = (widgetId: string, idea: MindMapNode | undefined) =>
  idea && isUnnamed(idea) ? Symbol.for(`name ${widgetId} ${idea.id}`) : undefined

interface Step {
  widgetId: string
  parentId: string
  at: number
  ideas: readonly MindMapNode[]
  label: string
}
function recordStep({ widgetId, parentId, at, ideas, label }: Step, kind: 'added' | 'removed') {
  const ids = ideas.map(({ id }) => id)
  let branches = ideas
  const takeOut = () =>
    changeStored(widgetId, (map) => {
      // They come back with what was written in them since.
      branches = ids.flatMap((id) => findIdea(map.root, id) ?? [])
      return withoutIdeas(map, ids)
    })
  const putBack = () => changeStored(widgetId, (map) => withIdeas(map, parentId, at, branches))
  if (kind === 'added') recordUndo({ label, step: namingStep(widgetId, ideas[0]), undo: takeOut, redo: putBack })
  else recordUndo({ label, undo: putBack, redo: takeOut })
}

export function addIdeas(
  widgetId: string,
  map: MindMapContent,
  change: Change,
  parentId: string,
  ideas: readonly MindMapNode[],
  label: string,
) {
  const parent = findIdea(map.root, parentId) ?? map.root
  const at = parent.children.length
  change((now) => withIdeas(now, parent.id, at, ideas))
  recordStep({ widgetId, parentId: parent.id, at, ideas, label }, 'added')
}

export function removeBranch(widgetId: string, map: MindMapContent, change: Change, id: string, word: 'Delete' | 'Cut') {
  const parent = parentOfIdea(map.root, id)
  const idea = findIdea(map.root, id)
  if (!parent || !idea) return
  change((now) => withoutIdeas(now, [id]))
  const label = `${word} “${idea.label || 'idea'}”`
  recordStep({ widgetId, parentId: parent.id, at: parent.children.indexOf(idea), ideas: [idea], label }, 'removed')
}

type IdeaEdit = (idea: MindMapNode) => Partial<MindMapNode>
/** One step on one idea. Both ways work on the idea as it is by then. */
export function editIdea(widgetId: string, change: Change, id: string, label: string, edit: IdeaEdit, back: IdeaEdit) {
  const on = (run: IdeaEdit) => (map: MindMapContent) => ({
    ...map,
    root: replaceIdea(map.root, id, (idea) => ({ ...idea, ...run(idea) })),
  })
  change(on(edit))
  recordUndo({ label, undo: () => changeStored(widgetId, on(back)), redo: () => changeStored(widgetId, on(edit)) })
}

/** Before a label is typed over. Undoing brings the old one back. */
export function recordRename(widgetId: string, idea: MindMapNode) {
  const { id, label } = idea
  let other = label
  const change = () =>
    changeStored(widgetId, (map) => {
      const next = other
      other = findIdea(map.root, id)?.label ?? other
      return { ...map, root: replaceIdea(map.root, id, (idea) => ({ ...idea, label: next })), selectedId: id }
    })
  recordUndo({ label: `Rename “${label}”`, step: namingStep(widgetId, idea), undo: change, redo: change })
}
