// Work widgets that live on the page, over the shapes that hold their places. Only those in view are there.
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { nodeBox } from '../../../../shared/diagrams/boxes.ts'
import { isShown } from '../../../../shared/diagrams/layers.ts'
import { readEmbedDisplay, WorkWidgetEmbed } from '../../editorKit/index.ts'
import { deleteSelection, setNode } from '../actions/shapes.ts'
import { pageOf, useDiagram } from '../editor/session.ts'
import { selectionOf } from '../graph/graph.ts'
import styles from './canvas.module.css'
import type { DiagramView } from './view.ts'

/** What is left of the shape around it, to take it by. */
const RIM = 6

export function LiveWidgets({ view }: { view: DiagramView }) {
  const { session } = view
  const nodes = useDiagram(
    useShallow((state) => {
      const page = pageOf(state)
      return page.nodes.filter((node) => node.widgetId && isShown(node, page.layers))
    }),
  )
  const selected = useDiagram(({ selection }) => (selection.nodes.size === 1 ? [...selection.nodes][0] : undefined))
  const seen = useStore(
    session.camera.store,
    useShallow(() => {
      const { x, y, w, h } = session.camera.seen
      return nodes
        .filter((node) => {
          const box = nodeBox(node)
          return box.x < x + w && box.x + box.w > x && box.y < y + h && box.y + box.h > y
        })
        .map(({ id }) => id)
    }),
  )
  return nodes
    .filter(({ id }) => seen.includes(id))
    .map((node) => {
      const { x, y, w, h } = nodeBox(node)
      const isChosen = selected === node.id
      return (
        <div
          key={node.id}
          className={styles.widget}
          data-own-pointer={isChosen ? '' : undefined}
          style={{ left: x + RIM, top: y + RIM, width: w - 2 * RIM, height: h - 2 * RIM, pointerEvents: isChosen ? 'auto' : 'none' }}
        >
          <WorkWidgetEmbed
            widgetId={node.widgetId as string}
            display={readEmbedDisplay(node.embedDisplay)}
            hostNoun="this diagram"
            {...(!session.readOnly && {
              onDisplayChange: (display) => setNode(session, node.id, { embedDisplay: display === 'object' ? 'object' : undefined }),
              onRemove: () => {
                session.select(selectionOf([node.id]))
                deleteSelection(session)
              },
            })}
          />
        </div>
      )
    })
}
