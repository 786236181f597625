// What the assistant is about at this moment: it decides the texts, the suggestions and the desk of a question.
import { useMemo } from 'react'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

export type ContextKind = 'widget' | 'desk' | 'room' | 'doc' | 'chat' | 'meet' | 'design' | 'artwork' | 'workspace'
export interface Suggestion {
  icon: string
  text: string
}
export interface AssistantContext {
  key: string
  /** The desk that goes with each question. */
  serverTaskId: string | null
  kind: ContextKind
  label: string
  title: string
  icon: string
  intro: string
  suggestions: readonly Suggestion[]
  placeholder: string
}

const GLOBAL = '__global__'
type Texts = Pick<AssistantContext, 'kind' | 'label' | 'icon' | 'intro' | 'suggestions' | 'placeholder'>
const list = (...pairs: [text: string, icon: string][]): Suggestion[] => pairs.map(([text, icon]) => ({ text, icon }))

const DESK: Texts = {
  kind: 'desk',
  label: 'this desk',
  icon: 'space_dashboard',
  intro: 'Ask anything about this desk. I can see what you have open here and can research, plan, draft, and act on it.',
  suggestions: list(
    ['What should I do first here?', 'play_arrow'],
    ['What is still open on this desk?', 'checklist'],
    ['Summarise this desk', 'summarize'],
    ['What is missing here?', 'add_task'],
  ),
  placeholder: 'Ask about this desk…',
}
const ROOM: Texts = {
  kind: 'room',
  label: 'your rooms',
  icon: 'meeting_room',
  intro: 'Ask about your rooms and desks — what to open, where something lives, or what needs attention.',
  suggestions: list(
    ['What needs my attention across my desks?', 'travel_explore'],
    ['Set up a new desk for…', 'add_task'],
    ['Where did I put…', 'find_in_page'],
  ),
  placeholder: 'Ask about your rooms…',
}
const DOC: Texts = {
  kind: 'doc',
  label: 'this document',
  icon: 'description',
  intro: 'Ask about this document — I can draft, rewrite, tighten, summarise, or continue it.',
  suggestions: list(
    ['Draft the next section', 'edit_note'],
    ['Tighten this writing', 'compress'],
    ['Summarise this document', 'summarize'],
    ['Proofread for clarity', 'spellcheck'],
  ),
  placeholder: 'Ask about this document…',
}
const CHAT: Texts = {
  kind: 'chat',
  label: 'your chats',
  icon: 'forum',
  intro: 'Ask about your conversations — catch up, find a decision, or draft a reply.',
  suggestions: list(['Catch me up on what I missed', 'bolt'], ['What was decided in this channel?', 'gavel'], ['Draft a reply', 'reply']),
  placeholder: 'Ask about your chats…',
}
const MEET: Texts = {
  kind: 'meet',
  label: 'your meetings',
  icon: 'videocam',
  intro: 'Ask about your meetings — prep an agenda, capture actions, or summarise what happened.',
  suggestions: list(
    ['Draft an agenda for my next meeting', 'event_note'],
    ['Pull the action items out of this meeting', 'task_alt'],
    ['Summarise this meeting', 'summarize'],
  ),
  placeholder: 'Ask about your meetings…',
}
const DESIGN: Texts = {
  kind: 'design',
  label: 'this design',
  icon: 'palette',
  intro: 'Ask about this design — generate copy, suggest layouts, or refine the look.',
  suggestions: list(
    ['Write headline options for this', 'auto_awesome'],
    ['Suggest a cleaner layout', 'dashboard_customize'],
    ['Improve the colour and contrast', 'contrast'],
  ),
  placeholder: 'Ask about this design…',
}
const ARTWORK: Texts = {
  kind: 'artwork',
  label: 'this artwork',
  icon: 'brush',
  intro: 'Ask about this artwork — talk through composition, colour and how to build a shape.',
  suggestions: list(
    ['Suggest a colour palette for this', 'palette'],
    ['How do I build this shape with the pen tool?', 'architecture'],
    ['Improve the contrast and balance', 'contrast'],
  ),
  placeholder: 'Ask about this artwork…',
}
const WORKSPACE: Texts = {
  kind: 'workspace',
  label: 'your workspace',
  icon: 'smart_toy',
  intro: 'Ask anything. I can research, plan, draft, and act across your workspace.',
  suggestions: list(['What should I work on next?', 'travel_explore'], ['Plan out…', 'add_task'], ['Find…', 'search']),
  placeholder: 'Ask anything…',
}

function widgetTexts(kind: string, title: string): Texts & { title: string } {
  const entry = findWidgetKind(kind)
  const label = (entry?.label ?? kind).toLowerCase()
  const name = title.trim() || (entry?.label ?? kind)
  return {
    kind: 'widget',
    label: `this ${label}`,
    title: name,
    icon: entry?.icon ?? 'widgets',
    intro: `Ask about "${name}" — I can rewrite, summarise, extend, or act on what's in it.`,
    suggestions: list(
      [`Improve this ${label}`, 'auto_fix_high'],
      ['Summarise what this says', 'summarize'],
      ['Turn this into action items', 'checklist'],
      ['Expand on this', 'north_east'],
    ),
    placeholder: `Ask about this ${label}…`,
  }
}

interface Surroundings {
  view: View
  desk: { id: string; title: string } | null
  focused: { kind: string; title: string } | null
}
export function assistantContextOf({ view, desk, focused }: Surroundings): AssistantContext {
  const at = (key: string, texts: Texts & { title?: string }, serverTaskId: string | null = null): AssistantContext => ({
    title: '',
    ...texts,
    key,
    serverTaskId,
  })
  switch (view.kind) {
    case 'task':
    case 'project-dashboard':
      if (focused) return at(desk?.id ?? GLOBAL, widgetTexts(focused.kind, focused.title), desk?.id)
      return at(desk?.id ?? GLOBAL, { ...DESK, title: desk?.title || 'this desk' }, desk?.id)
    case 'desks':
      return at(view.roomId ? `room:${view.roomId}` : 'room', ROOM)
    case 'rooms':
    case 'shared':
      return at('room', ROOM)
    case 'document':
      return at(`doc:${view.documentId}`, DOC)
    case 'livedoc':
      return at(`doc:${view.liveDocId}`, DOC)
    case 'documents':
      return at('doc:all', DOC)
    case 'messages':
      return at('chat', CHAT)
    case 'meetings':
      return at('meet', MEET)
    case 'design':
      return at('design', DESIGN)
    case 'draw':
      return at('draw', ARTWORK)
    case 'ombrix':
      return at(GLOBAL, { ...WORKSPACE, icon: 'auto_awesome', placeholder: 'Ask Ombrix anything…' })
    default:
      return at(GLOBAL, WORKSPACE, desk?.id)
  }
}

export function useAssistantContext(): AssistantContext {
  const view = useViewStore((state) => state.view)
  const id = useNodeStore((state) => state.activeTaskId)
  const deskTitle = useNodeStore((state) => state.nodes.find((node) => node.id === id)?.title ?? '')
  const focused = useWidgetStore(({ focusedWidgetId, widgets }) => widgets.find((widget) => widget.id === focusedWidgetId))
  const [kind, title] = [focused?.kind, focused?.title ?? '']
  return useMemo(
    () => assistantContextOf({ view, desk: id ? { id, title: deskTitle } : null, focused: kind ? { kind, title } : null }),
    [view, id, deskTitle, kind, title],
  )
}
