import '@xyflow/react/dist/base.css'
import { addEdge, Background, Controls, Handle, type NodeProps, Position, ReactFlow, ReactFlowProvider, useReactFlow } from '@xyflow/react'
import { createContext, useContext, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { SERIES_COLOURS } from '../../../../shared/charts/chartKinds.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { HeldPicture } from '../../lib/heldPictures/HeldPicture.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { pictureInFile } from '../../lib/pastePayload/drawMarkup.ts'
import { tell } from '../../lib/prompt/prompts.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { isUndoAround } from '../../lib/undo/untouched.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import { besideOthers, mergeElements } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import {
  ARROW,
  type BoxData,
  type BoxNode,
  type BoxShape,
  type DiagramContent,
  readDiagram,
  replayDiagram,
  structureOf,
  writeDiagram,
} from './boxes.ts'
import styles from './sketch.module.css'

const LARGEST = 1_500_000
const BUTTONS = [
  { shape: 'box', icon: 'crop_square', label: 'Box' },
  { shape: 'circle', icon: 'circle', label: 'Circle / Venn' },
  { shape: 'text', icon: 'title', label: 'Text' },
] as const
const form = { read: readDiagram, write: writeDiagram, merge: mergeElements, delay: 500 }

/** Renames a node of this very sketch; null where nothing may change. */
const Rename = createContext<{ widgetId: string; rename: (id: string, label: string) => Promise<void> } | null>(null)

/** The node that was just added: whoever adds one says next what it is. */
const Added = createContext<{ current: string | null }>({ current: null })

/** The canvas makes each node a control of its own. */
const nodeAround = (place: Element | null) => place?.closest<HTMLElement>('.react-flow__node')

function DiagramShapeNode({ id, data: { label, shape, color, img }, selected }: NodeProps<BoxNode>) {
  const sketch = useContext(Rename)
  const added = useContext(Added)
  const [draft, setDraft] = useState(added.current === id ? label : null)
  const began = useRef(label)
  const field = useRef<HTMLInputElement>(null)
  const isFirst = useRef(false)
  useEffect(() => {
    if (added.current !== id) return
    added.current = null
    isFirst.current = true
    // The canvas shows a node only once it is measured, and what is hidden takes no focus.
    const name = (tries: number) => {
      field.current?.select()
      if (field.current && document.activeElement !== field.current && tries) requestAnimationFrame(() => name(tries - 1))
    }
    name(MOST_HIDDEN_PICTURES)
  }, [added, id])
  const write = async () => {
    const before = began.current
    if (draft === null || draft === before) return
    began.current = draft
    await sketch?.rename(id, besideOthers(before, draft, label))
  }
  // The desk or the window may be left in mid-word.
  useUnmountFlush(sketch?.widgetId ?? '', write)
  const place = useRef<HTMLDivElement>(null)
  /** Words for a node that is only chosen, or was named a moment ago, are its own: to the desk each letter is a command. */
  const writeOn = useRef((_event: KeyboardEvent) => {})
  writeOn.current = (event) => {
    const isLetter = [...event.key].length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey
    if (!isLetter || !sketch || shape === 'image' || event.target !== event.currentTarget) return
    event.stopPropagation()
    began.current = label
    // The browser puts the letter, and its accent, into the field that has the focus by then.
    flushSync(() => setDraft(label && `${label} `))
    field.current?.setSelectionRange(label.length + 1, label.length + 1)
  }
  useEffect(() => {
    const control = nodeAround(place.current)
    const answer = (event: KeyboardEvent) => writeOn.current(event)
    control?.addEventListener('keydown', answer)
    return () => control?.removeEventListener('keydown', answer)
  }, [])
  const end = () => {
    void write()
    setDraft(null)
    isFirst.current = false
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the canvas makes the node a control of its own
    <div
      ref={place}
      className={join(styles.node, styles[shape], selected && styles.selected)}
      style={{ '--node': color } as React.CSSProperties}
      onDoubleClick={() => {
        if (shape === 'image' || !sketch || draft !== null) return
        began.current = label
        setDraft(label)
      }}
    >
      <Handle id="t" type="target" position={Position.Top} />
      <Handle id="l" type="target" position={Position.Left} />
      {shape === 'image' ? (
        img ? (
          <HeldPicture src={img} alt={label} />
        ) : (
          'image'
        )
      ) : draft === null ? (
        label || '…'
      ) : (
        <input
          ref={field}
          // biome-ignore lint/a11y/noAutofocus: the double-click asked to type
          autoFocus
          className="nodrag"
          aria-label="Label"
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          onBlur={end}
          onKeyDown={(event) => {
            if (isUndoAround(event.nativeEvent)) return
            event.stopPropagation()
            // There is no earlier label to bring back.
            if (event.key === 'Enter' || (event.key === 'Escape' && isFirst.current)) {
              end()
              if (event.key === 'Enter') nodeAround(place.current)?.focus({ preventScroll: true })
            } else if (event.key === 'Escape') setDraft(null)
          }}
        />
      )}
      <Handle id="r" type="source" position={Position.Right} />
      <Handle id="b" type="source" position={Position.Bottom} />
    </div>
  )
}
const MOST_HIDDEN_PICTURES = 30
const nodeTypes = { shape: DiagramShapeNode }

export default function DiagramWidget({ widget, inline }: WidgetBodyProps) {
  return (
    <WidgetBodyFrame widget={widget} label="Diagram" inline={inline} flush>
      <ReactFlowProvider>
        <Sketch widget={widget} inline={inline} />
      </ReactFlowProvider>
    </WidgetBodyFrame>
  )
}

function Sketch({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const isActive = useWidgetStore(({ activeWidgetId }) => activeWidgetId === widget.id)
  const works = editable && (inline || isActive)
  const [content, change, flush] = useDraft<DiagramContent>(widget, form)
  const [color, setColor] = useState<string>(SERIES_COLOURS[0])
  const count = useRef(content.nodes.length)
  const picker = useRef<HTMLInputElement>(null)
  const added = useRef<string | null>(null)
  const { fitView } = useReactFlow()
  const now = useRef(content)
  now.current = content

  /** A change of what is there or how it hangs together is a step of its own; a move is only kept. */
  function put(next: DiagramContent) {
    const before = now.current
    now.current = next
    change(next)
    if (structureOf(before) === structureOf(next)) return
    const [from, to] = [before, next].map(writeDiagram) as [string, string]
    recordContentStep({ widgetId: widget.id, label: 'Edit the diagram', before: from, after: to, merge: replayDiagram })
    void flush()
  }
  function add(shape: BoxShape, more: Partial<BoxData> = {}) {
    const n = ++count.current
    const label = { text: 'Label', image: '', box: 'Node', circle: 'Node' }[shape]
    const node: BoxNode = {
      id: `n${Date.now().toString(36)}-${n}`,
      type: 'shape',
      position: { x: 60 + (n % 5) * 40, y: 60 + (n % 7) * 30 },
      data: { label, shape, color, ...more },
    }
    if (shape !== 'image') added.current = node.id
    put({ ...now.current, nodes: [...now.current.nodes, node] })
    if (now.current.nodes.length === 1) requestAnimationFrame(() => void fitView({ maxZoom: 1 }))
  }
  async function addPictures(files: readonly File[]) {
    const large = files.filter(({ size }) => size > LARGEST).map(({ name }) => name)
    for (const file of files.filter(({ size }) => size <= LARGEST)) {
      const img = await pictureInFile(file)
      if (img) add('image', { img })
      else await tell({ title: 'That is no picture', body: `“${file.name}” could not be read. It may be damaged.` })
    }
    if (!large.length) return
    const names = `Over 1.5 MB: ${large.join(', ')}.`
    if (large.length === files.length) await tell({ title: 'Images are too large', body: `${names} Nothing was added.` })
    else await tell({ title: 'Some images were too large', body: `Added ${files.length - large.length} of ${files.length}. ${names}` })
  }
  const rename = (id: string, label: string) => {
    put({ ...now.current, nodes: now.current.nodes.map((node) => (node.id === id ? { ...node, data: { ...node.data, label } } : node)) })
    return flush()
  }

  // Also when another widget has just been pressed: only then the field loses the focus, and its words are written.
  const renaming = editable ? { widgetId: widget.id, rename } : null

  return (
    <div className={styles.pad}>
      {editable && (
        <div className={styles.tools} role="toolbar" aria-label="Diagram">
          {BUTTONS.map(({ shape, icon, label }) => (
            <IconButton key={shape} small icon={icon} label={`Add ${label}`} onClick={() => typeIntoNext(async () => add(shape))} />
          ))}
          <IconButton small icon="add_photo_alternate" label="Add an image / icon node (upload)" onClick={() => picker.current?.click()} />
          <input
            ref={picker}
            type="file"
            accept="image/*"
            multiple
            hidden
            onChange={(event) => {
              void addPictures([...(event.target.files ?? [])])
              event.target.value = ''
            }}
          />
          {SERIES_COLOURS.map((hex) => (
            <button
              key={hex}
              type="button"
              className={styles.colour}
              style={{ background: hex }}
              aria-label={`Colour ${hex}`}
              aria-pressed={color === hex}
              data-tip="Colour for new nodes"
              onClick={() => setColor(hex)}
            />
          ))}
          <small>double-click a node to rename · drag the dots to connect · ⌫ deletes</small>
        </div>
      )}
      <div className={styles.flow} onPointerDown={(event) => works && event.stopPropagation()}>
        <Rename.Provider value={renaming}>
          <Added.Provider value={added}>
            <ReactFlow
              nodes={content.nodes}
              edges={content.edges}
              nodeTypes={nodeTypes}
              onNodesChange={(changes) => put({ ...now.current, nodes: changes.applyTo(now.current.nodes) })}
              onEdgesChange={(changes) => put({ ...now.current, edges: changes.applyTo(now.current.edges) })}
              onConnect={(joined) => put({ ...now.current, edges: addEdge({ ...joined, ...ARROW }, now.current.edges) })}
              nodesDraggable={works}
              nodesConnectable={works}
              elementsSelectable={works}
              nodesFocusable={works}
              edgesFocusable={works}
              panOnDrag={works}
              zoomOnScroll={works}
              zoomOnPinch={works}
              zoomOnDoubleClick={false}
              preventScrolling={works}
              deleteKeyCode={works ? ['Backspace', 'Delete'] : null}
              fitView
              fitViewOptions={{ maxZoom: 1 }}
              proOptions={{ hideAttribution: true }}
            >
              <Background gap={16} />
              {works && <Controls showInteractive={false} />}
            </ReactFlow>
          </Added.Provider>
        </Rename.Provider>
        {!content.nodes.length && (
          <p className={styles.empty}>
            <SymbolIcon name="schema" size={20} />
            Add a Box, Circle, Text or Image from the toolbar to start your diagram
          </p>
        )}
      </div>
    </div>
  )
}
