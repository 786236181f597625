// Puts a work widget onto the page, where it stays live.
import type { MapPoint } from '../../../../shared/diagrams/types.ts'
import { fitEmbedSize } from '../../editorKit/index.ts'
import { addShape } from '../actions/shapes.ts'
import type { DiagramSession } from '../editor/session.ts'

const ROOM = { w: 320, h: 240, maxH: 480 }

export async function addWidget(session: DiagramSession, widgetId: string, center?: MapPoint): Promise<void> {
  const onPage = session.notePage()
  const { w, h } = await fitEmbedSize(widgetId, ROOM)
  if (onPage()) addShape(session, 'widget', { ...(center && { center }), fields: { widgetId, label: '', width: w, height: h } })
}
