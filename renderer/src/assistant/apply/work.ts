// Desks, tasks, planned time and knowledge that the assistant adds.
import { formatDayOfWeek, formatTime } from '../../../../shared/dates.ts'
import { NODE_STATUSES, type NodePatch, type NodeStatus } from '../../../../shared/records/node.ts'
import { appendSuggestionReason } from '../../../../shared/widgetContent/text.ts'
import { api } from '../../lib/api/index.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { takeBack } from '../../workItems/index.ts'
import { isTextUnread } from './onDesk.ts'
import { counted, done, type Handlers, reasonOf, refused, resolveRef, writtenSince } from './types.ts'

const isStatus = (status: string): status is NodeStatus => (NODE_STATUSES as readonly string[]).includes(status)

export const workHandlers: Handlers<
  'create-task' | 'add-subtask' | 'update-task' | 'create-work-item' | 'start-focus-session' | 'schedule-event' | 'create-knowledge-entry'
> = {
  async 'create-task'({ id, title, notes = '' }, { resolvedIds, asked }) {
    const desk = await useNodeStore.getState().create({ kind: 'task', title, description: notes })
    resolvedIds.set(id, desk.id)
    asked?.contents.set(desk.id, desk.description)
    return done(`Created desk "${title}"`)
  },

  async 'add-subtask'({ id, title, notes, parentId, dueDate, assignee }, context) {
    const parent = (parentId && resolveRef(parentId, context)) || context.activeTaskId
    if (!parent) return refused('Open a desk first — a task needs a desk to live on.')
    const store = useNodeStore.getState()
    const task = await store.create({ parentId: parent, kind: 'task', title, description: notes ?? '' })
    if (!task) return refused('Could not add the task.')
    context.resolvedIds.set(id, task.id)
    context.asked?.contents.set(task.id, task.description)
    const patch: NodePatch = { ...(dueDate && { dueDate }), ...(assignee && { assignee }) }
    if (Object.keys(patch).length) await store.update(task.id, patch)
    return done(`Added task "${title}"`)
  },

  async 'update-task'({ taskId, label, title, status, notes, dueDate }, context) {
    const id = (taskId && resolveRef(taskId, context)) || context.activeTaskId
    if (!id) return refused('No task to update.')
    const node = useNodeStore.getState().nodes.find((one) => one.id === id)
    if (!node) return refused(`Task "${label || id.slice(0, 8)}…" not found.`)
    if (status !== undefined && !isStatus(status)) return refused(`Invalid status "${status}".`)
    const patch: NodePatch = {
      ...(title !== undefined && { title }),
      ...(notes !== undefined && { description: notes }),
      ...(status !== undefined && { status }),
      ...(dueDate !== undefined && { dueDate }),
    }
    if (!Object.keys(patch).length) return refused('Nothing to update.')
    const { asked } = context
    if (asked && notes !== undefined && isTextUnread({ ...node, content: node.description }, asked)) return writtenSince(`“${node.title}”`)
    await useNodeStore.getState().update(id, patch)
    if (notes !== undefined) asked?.contents.set(id, notes)
    return done(`Updated task "${node.title}"`)
  },

  async 'create-work-item'({ title, notes = '', intentClass, reason = '' }, { workItemSource }) {
    try {
      const { create, setState } = useWorkItemStore.getState()
      // Whoever goes on writing there may be done with it, and is asked.
      const { activeConversationId } = (await import('../store/chatStore.ts')).useChatStore.getState()
      const item = await create({
        title,
        notes: appendSuggestionReason(notes, reason),
        intentClass,
        wiOrigin: 'ai',
        approvalState: 'approved',
        sourceType: workItemSource?.sourceType ?? 'chat',
        sourceRef: workItemSource ? workItemSource.sourceRef : activeConversationId,
      })
      recordUndo({ label: 'Add to Focus', undo: () => takeBack(item.id), redo: () => setState(item.id, 'open') })
      return done(`Added "${item.title}" to Focus`)
    } catch (error) {
      return refused((error instanceof Error && error.message) || 'Could not create the task.')
    }
  },

  async 'start-focus-session'({ minutes }, { activeTaskId }) {
    const session = useFocusSessionStore.getState
    const begin = async () => {
      await session().start(activeTaskId, Math.round(minutes * 60))
      return session().active?.id
    }
    let own = await begin()
    recordUndo({
      label: 'Start a focus session',
      // Not one that the user has begun since.
      undo: async () => own && session().active?.id === own && session().abandon(),
      async redo() {
        own = await begin()
      },
    })
    return done(`Started a focus session of ${counted(minutes, 'minute')}`)
  },

  async 'schedule-event'({ title, startMs, durationMinutes, taskId, recurrence }, context) {
    const desk = taskId ? resolveRef(taskId, context) : null
    try {
      await useTimeBlockStore.getState().create({ taskId: desk, title, startMs, durationMin: durationMinutes, recurrence })
    } catch (error) {
      return refused(`Could not schedule that: ${reasonOf(error)}`)
    }
    return done(
      `Scheduled "${title}" for ${formatDayOfWeek(startMs)}, ${formatTime(startMs)}${recurrence ? `, repeats ${recurrence}` : ''}`,
    )
  },

  async 'create-knowledge-entry'({ id, title, body, tags = [] }, { resolvedIds }) {
    const draft = { title, body, tags }
    const entry = await api.knowledge.create(draft)
    resolvedIds.set(id, entry.id)
    recordUndo({
      label: `Add “${title}” to OmbrixBrain`,
      undo: () => api.knowledge.delete(entry.id),
      redo: () => api.knowledge.create({ ...draft, id: entry.id }),
    })
    return done(`Added "${title}" to OmbrixBrain`)
  },
}
