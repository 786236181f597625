// The knowledge as a picture: entries on a circle, joined where they share a tag.
import { memo, useEffect, useMemo, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { join } from '../../lib/kit/join.ts'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { mirrorWorkspace, useKnowledgeStore } from '../knowledgeStore.ts'
import styles from './BrainMapView.module.css'
import {
  type BrainMapEdge,
  type BrainMapNode,
  labelSubjects,
  layoutBrainMap,
  nameBeside,
  pathsOf,
  prepareForMap,
  roomOfNodes,
  SIDE,
} from './layout.ts'

/** Every desk, document and file shares tags with its kind: the lines of thousands would hold the window for seconds. */
const MOST = 300
/** Above that, titles would stand on each other. */
const MOST_TITLES = 40
const TITLE = 22
const short = (text: string) => (text.length > TITLE ? `${text.slice(0, TITLE).trimEnd()}…` : text)
/** What stands on a desk is tagged with its kind and with the desk, as names that go into addresses. */
const wordsOf = (tag: string) => findWidgetKind(tag)?.label ?? tag.replaceAll('-', ' ')
const COOLDOWN_MS = 10 * 60_000

const Lines = memo(function Lines({ nodes, edges, className }: { nodes: BrainMapNode[]; edges: BrainMapEdge[]; className?: string }) {
  return (
    <g className={className}>
      {pathsOf(nodes, edges).map(({ width, path }) => (
        <path key={width} d={path} strokeWidth={width} />
      ))}
    </g>
  )
})

interface MapNodeProps {
  node: BrainMapNode
  look: string
  dot: number
  onHover: (id: string | null) => void
}

const MapNode = memo(function MapNode({ node, look, dot, onHover }: MapNodeProps) {
  const { entry, x, y } = node
  const radius = entry.pinned ? dot * 1.3 : dot
  const name = nameBeside(node, radius)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the whole is a picture; the list of entries has the same with keys
    <g
      className={look}
      transform={`translate(${x} ${y})`}
      onPointerEnter={() => onHover(entry.id)}
      onPointerLeave={() => onHover(null)}
      onClick={() => useViewStore.getState().goKnowledge(entry.id)}
    >
      <circle r={radius} />
      <text x={name.x} y={name.y} textAnchor={name.anchor}>
        {short(entry.title || 'Untitled')}
      </text>
    </g>
  )
})

function BrainMap({ nodes, edges }: { nodes: BrainMapNode[]; edges: BrainMapEdge[] }) {
  const [hovered, setHovered] = useState<string | null>(null)
  const { radius } = roomOfNodes(nodes.length)
  const subjects = useMemo(() => (nodes.length > MOST_TITLES ? labelSubjects(nodes) : []), [nodes])
  const near = useMemo(() => (hovered ? edges.filter(({ a, b }) => a === hovered || b === hovered) : []), [edges, hovered])
  const neighbours = new Set([hovered, ...near.flatMap(({ a, b }) => [a, b])])
  const lookOf = ({ entry }: BrainMapNode) =>
    join(
      styles.node,
      entry.pinned && styles.pinned,
      hovered !== null && !neighbours.has(entry.id) && styles.faded,
      (nodes.length <= MOST_TITLES || entry.pinned || entry.id === hovered) && styles.titled,
    )
  return (
    <svg viewBox={`0 0 ${SIDE} ${SIDE}`} role="img" aria-label="Knowledge graph" className={styles.map}>
      <Lines nodes={nodes} edges={edges} className={join(styles.lines, hovered !== null && styles.quiet)} />
      {hovered !== null && <Lines nodes={nodes} edges={near} className={styles.near} />}
      {subjects.map(({ subject, x, y, anchor }) => (
        <text key={`${subject} ${x}`} x={x} y={y} textAnchor={anchor} className={styles.subject}>
          {short(wordsOf(subject))}
        </text>
      ))}
      {nodes.map((node) => (
        <MapNode key={node.entry.id} node={node} look={lookOf(node)} dot={radius} onHover={setHovered} />
      ))}
    </svg>
  )
}

export default function BrainMapView() {
  const { entries, loaded } = useKnowledgeStore()
  const [isReading, setReading] = useState(false)
  useEffect(() => {
    void useKnowledgeStore.getState().load()
    setReading(true)
    void mirrorWorkspace(COOLDOWN_MS).finally(() => setReading(false))
  }, [])
  const { nodes, edges } = useMemo(() => layoutBrainMap(prepareForMap(entries).slice(0, MOST)), [entries])
  const isCut = entries.length > nodes.length
  return (
    <div className={styles.page} data-testid="brain-map-screen">
      <PageHeader
        title="OmbrixBrain Map"
        subtitle="Your knowledge as a graph. Each entry is a node, linked to others it shares a tag with."
        actions={
          nodes.length > 0 && (
            <Button icon="list" onClick={() => useViewStore.getState().goKnowledge()}>
              All entries
            </Button>
          )
        }
      />
      {!loaded && <Skeleton className={styles.card} lines={6} />}
      {loaded && !nodes.length && isReading && <p role="status">Reading your desks, documents and files…</p>}
      {loaded && !nodes.length && !isReading && (
        <EmptyState
          icon="bubble_chart"
          title="Your brain is empty"
          className={styles.empty}
          action={<Button onClick={() => useViewStore.getState().goKnowledge()}>Add knowledge</Button>}
        >
          Save facts, decisions and processes into OmbrixBrain, tag them, and this map draws the connections between them.
        </EmptyState>
      )}
      {nodes.length > 0 && (
        <div className={styles.card}>
          <BrainMap nodes={nodes} edges={edges} />
          <p>
            {nodes.length}
            {isCut && ` of ${entries.length.toLocaleString()}`} {entries.length === 1 ? 'entry' : 'entries'},{' '}
            {edges.length.toLocaleString()} {edges.length === 1 ? 'link' : 'links'} by shared tags. Click a node to open it.
          </p>
        </div>
      )}
    </div>
  )
}
