// Bold, italic, underlined and struck text. Several shapes have it when all of them do.
import { resolveNodeStyle } from '../../../../shared/diagrams/styles.ts'
import type { DiagramSession } from '../editor/session.ts'
import { patched, setNodes, setStyle } from './shapes.ts'

export type TextStyle = 'bold' | 'italic' | 'underline' | 'strike'

export function textStyleOn(session: DiagramSession, style: TextStyle): boolean {
  const { nodes } = session.state.selection
  const chosen = nodes.size ? session.page.nodes.filter(({ id }) => nodes.has(id)) : []
  return chosen.length > 0 && chosen.every((node) => resolveNodeStyle(node, session.theme)[style])
}
export const toggleTextStyle = (session: DiagramSession, style: TextStyle): void =>
  setStyle(session, { [style]: !textStyleOn(session, style) })

/** Each from its own size. */
export const enlargeText = (session: DiagramSession): void =>
  setNodes(session, (node) => {
    const fontSize = Math.min(200, resolveNodeStyle(node, session.theme).fontSize + 2)
    return patched(node, { style: { ...node.style, fontSize } })
  })
