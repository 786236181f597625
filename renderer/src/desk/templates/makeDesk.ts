// Makes what the user described in the dialog. After a failure the same call goes on where it stopped instead of making a second desk.
import type { Template, TemplateWidget } from '../../../../shared/records/desk.ts'
import type { Node, NodeDraft } from '../../../../shared/records/node.ts'
import { addTemplateWidget } from '../../lib/deskTemplates/deskTemplates.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

const STICKY_YELLOW = '#fef08a'

/** What exists already, and the widgets that are still missing. */
export interface DeskProgress {
  room?: Node
  desk?: Node
  widgets?: TemplateWidget[]
}

export interface NewDesk extends Omit<NodeDraft, 'kind' | 'parentId'> {
  place: { parentId: string | null } | { newRoom: string }
  template: Template | null
  /** What to put on the desk when there is no template. */
  lines: string
}

/** One widget a line: web addresses become browsers, everything else stickies. */
export function widgetsFromLines(text: string): TemplateWidget[] {
  let [x, y] = [60, 60]
  return text.split('\n').flatMap((given) => {
    const line = given.trim()
    if (!line) return []
    const site = /^https?:\/\//i.test(line) ? URL.parse(line) : null
    const kind = site ? 'webview' : 'sticky'
    const entry = findWidgetKind(kind)
    const widget: TemplateWidget = {
      kind,
      title: site ? site.host.replace(/^www\./, '') : '',
      content: line,
      x,
      y,
      width: entry?.defaultWidth ?? 320,
      height: entry?.defaultHeight ?? 240,
      color: site ? null : STICKY_YELLOW,
    }
    x += site ? 60 : 40
    y += site ? 40 : 30
    return [widget]
  })
}

export async function makeDesk({ place, template, lines, ...fields }: NewDesk, progress: DeskProgress): Promise<Node> {
  const nodes = useNodeStore.getState()
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    if ('newRoom' in place) progress.room ??= await nodes.create({ kind: 'folder', title: place.newRoom, parentId: null })
    const parentId = 'newRoom' in place ? (progress.room?.id ?? null) : place.parentId
    progress.desk ??= await nodes.create({ ...fields, kind: 'task', parentId })
    progress.widgets ??= template ? [...template.widgets] : widgetsFromLines(lines)
    for (let next = progress.widgets[0]; next; next = progress.widgets[0]) {
      await addTemplateWidget(progress.desk.id, next)
      progress.widgets.shift()
    }
    return progress.desk
  } finally {
    endBatch('Create desk')
  }
}
