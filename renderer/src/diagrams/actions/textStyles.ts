// Bold, italic, underlined and struck text. Several shapes have it when all of them do.
import { resolveNodeStyle } from '../../../../shared/diagrams/styles.ts'
import type { DiagramSession } from '../editor/session.ts'
import { setStyle } from './shapes.ts'

export type TextStyle = 'bold' | 'italic' | 'underline' | 'strike'

export function textStyleOn(session: DiagramSession, style: TextStyle): boolean {
  const { nodes } = session.state.selection
  const chosen = nodes.size ? session.page.nodes.filter(({ id }) => nodes.has(id)) : []
  return chosen.length > 0 && chosen.every((node) => resolveNodeStyle(node, session.theme)[style])
}
export const toggleTextStyle = (session: DiagramSession, style: TextStyle): void =>
  setStyle(session, { [style]: !textStyleOn(session, style) })
