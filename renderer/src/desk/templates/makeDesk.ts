// Makes what the user described in the dialog. After a failure the same call goes on where it stopped instead of making a second desk.
import type { Template, TemplateWidget } from '../../../../shared/records/desk.ts'
import type { Node, NodeDraft } from '../../../../shared/records/node.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { fitToView, measureCanvasViewport } from '../../lib/deskGeometry/viewport.ts'
import { applyDeskTemplate } from '../../lib/deskTemplates/deskTemplates.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

const STICKY_YELLOW = '#fef08a'

/** What exists already. */
export interface DeskProgress {
  room?: Node
  desk?: Node
}

export interface NewDesk extends Omit<NodeDraft, 'kind' | 'parentId'> {
  place: { parentId: string | null } | { newRoom: string }
  template: Template | null
  /** What to put on the desk, below what a template brings. */
  lines: string
}

/** "https://…", or a name such as "kiln.example/clay": a sentence has spaces, a file's name no known end. */
function siteIn(line: string): URL | null {
  const isNamed = /^https?:\/\//i.test(line)
  const isLikeSite =
    /^(?:[\p{L}\d-]+\.)+\p{L}{2,}(?::\d+)?(?:[/?#]\S*)?$/u.test(line) && !/\.(?:docx?|xlsx?|pptx?|pdf|txt|md|png|jpe?g|zip)$/i.test(line)
  return isNamed || isLikeSite ? toHttpUrl(line) : null
}

/** One widget a line: web addresses become browsers, everything else stickies. They stand beside each other. */
export function widgetsFromLines(text: string, above: readonly TemplateWidget[] = []): TemplateWidget[] {
  const widgets = text.split('\n').flatMap((given): Omit<TemplateWidget, 'x' | 'y'>[] => {
    const line = given.trim()
    if (!line) return []
    const site = siteIn(line)
    const kind = site ? 'webview' : 'sticky'
    const entry = findWidgetKind(kind)
    const size = { width: entry?.defaultWidth ?? 320, height: entry?.defaultHeight ?? 240 }
    return [
      {
        title: site ? site.host.replace(/^www\./, '') : '',
        content: site && !/^https?:/i.test(line) ? site.href : line,
        ...fitToView({ kind, ...size }, size, 1),
        color: site ? null : STICKY_YELLOW,
      },
    ]
  })
  const lowest = Math.max(0, ...above.map(({ y, height }) => y + height + GAP))
  return inRows(widgets, measureCanvasViewport().width).map((widget) => ({ ...widget, y: widget.y + Math.max(0, lowest - MARGIN) }))
}

const [MARGIN, GAP] = [60, 20]

/** Notes first, since they are small: whoever opens the desk sees them all. */
function inRows(widgets: readonly Omit<TemplateWidget, 'x' | 'y'>[], room: number): TemplateWidget[] {
  let [x, y, lowest] = [MARGIN, MARGIN, 0]
  const places = new Map<object, { x: number; y: number }>()
  for (const widget of widgets.toSorted((a, b) => a.height - b.height)) {
    if (x > MARGIN && x + widget.width > room) [x, y, lowest] = [MARGIN, y + lowest + GAP, 0]
    places.set(widget, { x, y })
    x += widget.width + GAP
    lowest = Math.max(lowest, widget.height)
  }
  return widgets.map((widget) => ({ ...widget, ...(places.get(widget) ?? { x: MARGIN, y: MARGIN }) }))
}

export async function makeDesk({ place, template, lines, ...fields }: NewDesk, progress: DeskProgress): Promise<Node> {
  const nodes = useNodeStore.getState()
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    if ('newRoom' in place) progress.room ??= await nodes.create({ kind: 'folder', title: place.newRoom, parentId: null })
    const parentId = 'newRoom' in place ? (progress.room?.id ?? null) : place.parentId
    progress.desk ??= await nodes.create({ ...fields, kind: 'task', parentId })
    const given = template?.widgets ?? []
    const widgets = [...given, ...widgetsFromLines(lines, given)]
    await applyDeskTemplate({ id: template?.id, name: template?.name ?? '', widgets }, progress.desk.id)
    return progress.desk
  } finally {
    endBatch('Create desk')
  }
}
