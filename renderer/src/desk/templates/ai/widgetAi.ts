// The assistant's own place in a widget: what it can do there, and opening it.
import { isObject, parseJson } from '../../../../../shared/records/common.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { assistant } from '../../../lib/services/assistant.ts'
import { suggestTableRows } from '../../../lib/services/tableAi.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { useViewStore } from '../../../lib/view/viewStore.ts'
import { bodyOfKind } from '../../../lib/widgetBodies.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { textOfWidget } from '../../menus/widgetText.ts'

export interface WidgetAi {
  label: string
  purpose: string
}

/** The words for a widget that is not set up yet, and for one that is. */
export const widgetAiVerbFamilies = {
  text: ['Write with AI', 'Rewrite with AI'],
  structured: ['Build with AI', 'Rebuild with AI'],
  target: ['Find with AI', 'Change with AI'],
  instruction: ['Describe with AI', 'Refine with AI'],
  config: ['Set up with AI', 'Reconfigure with AI'],
  document: ['Open the editor AI', 'Open the editor AI'],
  naming: ['Name with AI', 'Rename with AI'],
} as const
type Family = keyof typeof widgetAiVerbFamilies

/** The kinds that can take a proposal of the core over without losing what they hold. */
const kinds: Readonly<Record<Family, string>> = {
  text: 'page sticky note markdown card',
  structured: 'mindmap diagram',
  target: 'webview task-link portal table drive file pdf image video gdoc gsheet gslide',
  instruction: 'agent living-doc custom image-gen',
  config: 'chart webhook',
  document: 'doc sheet slides map design draw',
  naming: 'calculator color section',
}
const families = new Map(
  (Object.entries(kinds) as [Family, string][]).flatMap(([family, list]) => list.split(' ').map((kind) => [kind, family] as const)),
)

/** A page whose body is one empty paragraph; any other widget without content. */
export function isWidgetUnset({
  kind,
  content,
  archived,
  livingQuery,
}: Pick<Widget, 'kind' | 'content' | 'archived' | 'livingQuery'>): boolean {
  if (!families.has(kind) || archived || livingQuery) return false
  const text = content.trim()
  if (!text || kind !== 'page') return !text
  const value = parseJson(text)
  if (!isObject(value) || !Array.isArray(value.content)) return false
  const [only, ...more] = value.content as unknown[]
  const isBlank = isObject(only) && only.type === 'paragraph' && (!Array.isArray(only.content) || !only.content.length)
  return only === undefined || (!more.length && isBlank)
}

/** Null for a widget that has no AI of its own to set it up. */
export function aiOfWidget(widget: Widget): WidgetAi | null {
  const family = families.get(widget.kind)
  if (!family || bodyOfKind(widget.kind)?.hasOwnAi) return null
  const [first, again] = widgetAiVerbFamilies[family]
  return { label: isWidgetUnset(widget) ? first : again, purpose: 'Set up this work widget from what this desk is about' }
}

/** "Set up with AI" on the widget itself: for what is empty, unless there is nothing but a name to give. */
export const invitesSetup = (widget: Widget) =>
  isWidgetUnset(widget) && aiOfWidget(widget) !== null && !['naming', 'document'].includes(families.get(widget.kind) ?? '')

interface WidgetAiSetup {
  open: boolean
  widgetId: string | null
  /** What the user asked for already. */
  intent: string | null
  start(widgetId: string, intent?: string | null): void
  close(): void
}
/** One widget at a time: a second start takes the place of the first. */
export const useWidgetAiSetupStore = createWindowStore<WidgetAiSetup>((set) => ({
  open: false,
  widgetId: null,
  intent: null,
  start: (widgetId, intent = null) => set({ open: true, widgetId, intent }),
  close: () => set({ open: false, widgetId: null, intent: null }),
}))

const REWRITE = 'Rewrite this text to read more clearly and naturally, preserving the meaning.'

/** What is there already is worked on, not added to or exchanged: a text is rewritten, a table gets rows. */
export function startWidgetAi(widget: Widget, intent?: string) {
  const { id, kind, content } = widget
  if (kind === 'table' && content.trim()) return suggestTableRows(id, intent)
  const text = families.get(kind) === 'text' ? textOfWidget(widget) : ''
  const services = assistant()
  if (!text || !services) return useWidgetAiSetupStore.getState().start(id, intent)
  services.transform({
    label: widgetAiVerbFamilies.text[1],
    instruction: intent || REWRITE,
    text,
    widgetId: id,
    widgetKind: kind,
    wholeContent: true,
    awaitsInput: !intent,
  })
}

/** Its own set-up; of a document, the editor, where the assistant works in it; else the conversation, with the widget in it. */
export function openWidgetAi(widget: Widget) {
  const { id, kind, content } = widget
  if (families.get(kind) === 'document' && content.trim()) return useViewStore.getState().goDocument(content.trim())
  if (aiOfWidget(widget)) return startWidgetAi(widget)
  const text = textOfWidget(widget)
  assistant()?.ask({ text: text || widgetDisplayTitle(widget), widgetId: id, widgetKind: kind })
}
