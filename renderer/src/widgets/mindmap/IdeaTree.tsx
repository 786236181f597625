// The drawn tree. An idea that did not change is not drawn again.
import { type MouseEvent, memo, useMemo } from 'react'
import type { MindMapNode } from '../../../../shared/mindmap/content.ts'
import { type IdeaEdge, type LabelBox, labelMeasure, layoutMindMapTree, type PlacedIdea } from '../../../../shared/mindmap/layout.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { textWidth } from '../../lib/textWidth.ts'
import styles from './mindmap.module.css'

/** In the font that the labels are drawn with. */
let measure: { font: string; of: (label: string) => LabelBox } | null = null
function measureLabels(): (label: string) => LabelBox {
  const font = `500 13px ${getComputedStyle(document.body).fontFamily || 'sans-serif'}`
  if (measure?.font === font) return measure.of
  measure = { font, of: labelMeasure((text) => textWidth(text, font)) }
  return measure.of
}

export interface IdeaHandlers {
  select(id: string): void
  zoomTo(id: string): void
  openMenu(event: MouseEvent, id: string, pendingParentId: string | null): void
  decide(parentId: string, id: string, isWanted: boolean): void
  openCanvas(id: string): void
}
interface IdeaProps {
  idea: PlacedIdea
  isSelected: boolean
  /** The same object as long as the widget is there. */
  handlers: IdeaHandlers
}

const isSame = (a: IdeaProps, b: IdeaProps) =>
  a.isSelected === b.isSelected && (Object.keys(a.idea) as (keyof PlacedIdea)[]).every((key) => a.idea[key] === b.idea[key])

const Idea = memo(function Idea({ idea, isSelected, handlers }: IdeaProps) {
  const { id, lines, kind, x, y, width, height, pendingParentId: above } = idea
  const decide = (isWanted: boolean) => above !== null && handlers.decide(above, id, isWanted)
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tree around it has the keys
    <div
      id={`idea-${id}`}
      role="treeitem"
      tabIndex={-1}
      aria-selected={isSelected}
      aria-label={idea.label || 'Untitled'}
      className={styles.idea}
      data-kind={kind}
      data-pending={idea.pending || undefined}
      style={{ left: x - width / 2, top: y - height / 2, width, height }}
      onClick={() => !idea.pending && handlers.select(id)}
      onDoubleClick={() => !idea.pending && handlers.zoomTo(id)}
      onContextMenu={(event) => handlers.openMenu(event, id, above)}
    >
      {lines.join('\n')}
      {idea.pending ? (
        <>
          <IconButton small icon="check" label="Accept" className={styles.accept} onClick={() => decide(true)} />
          <IconButton small icon="close" label="Reject" className={styles.reject} onClick={() => decide(false)} />
        </>
      ) : (
        <>
          {idea.hasAttachments && <i className={styles.attached} />}
          {idea.hasCanvas && (
            <IconButton
              small
              icon="open_in_new"
              label="Open this node’s canvas"
              className={styles.canvas}
              onClick={(event) => {
                event.stopPropagation()
                handlers.openCanvas(id)
              }}
            />
          )}
        </>
      )}
    </div>
  )
}, isSame)

const Edges = memo(function Edges({ edges }: { edges: readonly IdeaEdge[] }) {
  // One path for all: a large tree has thousands.
  const line = edges.map(({ x1, y1, x2, y2 }) => {
    const bend = (x1 + x2) / 2
    return `M${x1} ${y1}C${bend} ${y1} ${bend} ${y2} ${x2} ${y2}`
  })
  return (
    <svg aria-hidden="true">
      <path d={line.join('')} />
    </svg>
  )
})

export function IdeaTree({ top, selectedId, handlers }: { top: MindMapNode; selectedId: string | null; handlers: IdeaHandlers }) {
  const { nodes, edges, width, height } = useMemo(() => layoutMindMapTree(top, measureLabels()), [top])
  return (
    <div className={styles.drawing} style={{ width, height }}>
      <Edges edges={edges} />
      {nodes.map((idea) => (
        <Idea key={idea.id} idea={idea} isSelected={idea.id === selectedId} handlers={handlers} />
      ))}
    </div>
  )
}
