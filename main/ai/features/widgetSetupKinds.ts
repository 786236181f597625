// What the AI can propose for a widget of each kind, and in which form the window takes it over.

export type ApplyAs =
  | 'page-doc'
  | 'webview-url'
  | 'widget-ref'
  | 'widget-title'
  | 'widget-text'
  | 'chart-config'
  | 'sticky-checklist'
  | 'note-lines'
  | 'markdown-bullets'
  | 'card-bullets'
  | 'mindmap-nodes'
  | 'diagram-nodes'

export interface SetupKind {
  applyAs: ApplyAs
  /** What the proposals are called. */
  noun: string
  guidance: string
}
const kind = (applyAs: ApplyAs, noun: string, guidance: string): SetupKind => ({ applyAs, noun, guidance })

export const WIDGET_SETUP_KINDS: Readonly<Record<string, SetupKind>> = {
  page: kind(
    'page-doc',
    'page',
    'a starter document structure for this page: a top-level heading, then a few section headings, each followed by a short paragraph or a bullet/todo list that fits the desk',
  ),
  webview: kind(
    'webview-url',
    'address',
    'the single most useful web address (a full https:// URL) to open for this desk — a real, well-known site, never a guessed or invented domain',
  ),
  sticky: kind('sticky-checklist', 'to-dos', 'a short, actionable checklist to-do of a few words'),
  note: kind('note-lines', 'notes', 'a concise note or idea, one thought per item'),
  markdown: kind('markdown-bullets', 'points', 'a concise content point that fleshes out the document'),
  card: kind('card-bullets', 'points', 'a single key point for the card body'),
  mindmap: kind('mindmap-nodes', 'branches', 'a concise mind-map branch label of a few words'),
  'task-link': kind('widget-ref', 'desk', 'which desk this should reference'),
  portal: kind('widget-ref', 'desk', 'which desk this should watch — the one whose progress matters here'),
  table: kind('widget-ref', 'table', 'which table this work widget should show'),
  drive: kind('widget-ref', 'folder', 'which folder to pin to this desk'),
  file: kind('widget-ref', 'file', 'which file this desk needs on it'),
  calculator: kind('widget-title', 'name', 'a name for what is being worked out on this desk'),
  color: kind('widget-title', 'name', 'a name for what this colour is for'),
  minimap: kind('widget-title', 'name', 'a name for this overview'),
  section: kind('widget-title', 'name', 'a name for the group of work widgets this frame holds'),
  chart: kind(
    'chart-config',
    'chart',
    'which table this chart reads, the shape that suits the question being asked, the column to group by, and the series to plot. Prefer the table this desk is actually about; a chart of something unrelated is worse than an empty one',
  ),
  inbox: kind(
    'widget-text',
    'rule',
    'the rule that narrows this mailbox to what this desk is about — who from, what subject or label, how recent. Write it as the user would say it, not as a query language',
  ),
  attention: kind('widget-text', 'filter', 'which work items should surface on this desk: the states, the due window and whose they are'),
  agent: kind(
    'widget-text',
    'instruction',
    "the agent's standing instruction: what to do, to which inputs, and what to leave alone. One job stated plainly — a standing instruction that tries to do four things does none of them well",
  ),
  'living-doc': kind(
    'widget-text',
    'brief',
    'the brief this document keeps its summary against: what to watch on this desk and what a useful summary of it would answer',
  ),
  custom: kind('widget-text', 'description', 'a description of the tool this desk needs, concrete enough to be built from'),
  'image-gen': kind(
    'widget-text',
    'prompt',
    'the image prompt: subject, composition and style, in the plain words an image model reads best',
  ),
  'inbound-hook': kind(
    'widget-text',
    'description',
    'what arrives at this webhook and what should happen when it does — the system sending it, the shape to expect, and the desk it belongs to',
  ),
  'voice-recorder': kind(
    'widget-text',
    'instruction',
    'what to do with a recording once it lands: transcribe in full, clean it up, or summarise — and what to pull out of it',
  ),
  pdf: kind('webview-url', 'address', 'the address of the PDF this desk needs'),
  image: kind('webview-url', 'address', 'the address of an image that suits this desk'),
  video: kind('webview-url', 'address', 'the address of the video this desk is about'),
  gdoc: kind('webview-url', 'address', 'the Google Docs address this desk needs'),
  gsheet: kind('webview-url', 'address', 'the Google Sheets address this desk needs'),
  gslide: kind('webview-url', 'address', 'the Google Slides address this desk needs'),
  webhook: kind('webview-url', 'address', 'the URL this work widget should POST to'),
  scratchpad: kind('note-lines', 'notes', 'the first few thoughts to put on this sketch surface, one per line'),
  diagram: kind('diagram-nodes', 'nodes', 'a short diagram node label of a few words'),
}

const STRUCTURED: readonly ApplyAs[] = ['page-doc', 'webview-url', 'widget-ref', 'widget-title', 'widget-text', 'chart-config']
export const isStructured = ({ applyAs }: SetupKind): boolean => STRUCTURED.includes(applyAs)
