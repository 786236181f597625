// What "Add to Focus" proposes for a widget, a piece of its text, or several widgets.
import { markdownGist } from '../../../../shared/markdown/markdownWords.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { WEB_KINDS, widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { type MenuContext, widgetOf, widgetsOf } from './actions.ts'
import { textOfWidget } from './widgetText.ts'

const LONGEST = 80
function shorten(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length > LONGEST ? `${line.slice(0, LONGEST - 1).trimEnd()}…` : line
}

type Proposal = readonly [text: (subject: string) => string, intentClass: string]
const PROPOSALS: ReadonlyMap<string, Proposal> = new Map(
  (
    [
      ['slack chat mail chat-thread mail-thread email', (subject) => `Follow up in ${subject}`, 'to_respond'],
      ['page note markdown document doc', (subject) => `Review ${subject}`, 'to_review'],
      ['table', (subject) => `Update ${subject}`, 'to_do'],
      ['webview browser', (subject) => `Check ${subject}`, 'to_review'],
      ['agent automation', (subject) => `Check on ${subject}`, 'to_review'],
      ['mindmap diagram', (subject) => `Work through ${subject}`, 'to_do'],
      ['calendar timer', (subject) => `Schedule ${subject}`, 'to_meet'],
    ] as const satisfies readonly [string, ...Proposal][]
  ).flatMap(([kinds, text, intentClass]) => kinds.split(' ').map((kind) => [kind, [text, intentClass]] as const)),
)

export function attentionItemForKind(kind: string, title: string, contextText: string): { text: string; intentClass: string } {
  const subject = shorten(title) || shorten(contextText) || 'this'
  if (kind === 'sticky') return { text: shorten(markdownGist(contextText)) || subject, intentClass: 'to_remember' }
  const [text, intentClass] = PROPOSALS.get(kind) ?? [(of: string) => `Attend to ${of}`, 'to_do']
  return { text: text(subject), intentClass }
}

const addressOf = ({ kind, content }: Widget) => (WEB_KINDS.has(kind) ? (toHttpUrl(content)?.href ?? null) : null)

function proposalFor(context: MenuContext) {
  const widgets = widgetsOf(context)
  const widget = widgetOf(context)
  if (!widget) {
    const source = { sourceType: 'widgets', sourceRef: widgets.map(({ id }) => id).join(','), intentClass: 'to_do' }
    const notes = widgets.map((one) => `- ${widgetDisplayTitle(one)}`).join('\n')
    return { captureText: `Attend to ${widgets.length} work widgets`, notes, source: { ...source, sourceUrl: null } }
  }
  const selected = context.selection?.text.trim() ?? ''
  const { text, intentClass } = selected
    ? attentionItemForKind(widget.kind, selected, selected)
    : attentionItemForKind(widget.kind, widget.title, textOfWidget(widget))
  const source = { sourceType: 'widget', sourceRef: widget.id, intentClass, sourceUrl: addressOf(widget) }
  return { captureText: text, notes: selected.length > LONGEST ? selected : '', source }
}

/** The window's capture dialog opens with the proposal. */
export function addToFocus(context: MenuContext) {
  const { source, ...proposal } = proposalFor(context)
  const detail = { ...proposal, source: { ...source, deskId: context.taskId || null } }
  dispatchEvent(new CustomEvent('zv:command-new-work-item', { detail }))
}
