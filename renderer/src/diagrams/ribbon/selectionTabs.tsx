// The tabs of the bar that are there while something is selected.
import { getShape, SHAPE_CATEGORIES, shapesInCategory } from '../../../../shared/diagrams/registry.ts'
import { resolveEdgeStyle, resolveNodeStyle, tableDims } from '../../../../shared/diagrams/styles.ts'
import { DASHES, type Dash, type MapNode } from '../../../../shared/diagrams/types.ts'
import { BarButton, BarColorSwatch, BarDialogButton, BarGroup, BarNumberInput, BarSelect, BarToggle } from '../../editorKit/index.ts'
import { pickImage } from '../actions/interchange.ts'
import { setEdges, setNode, setNodes, setShape, setStyle } from '../actions/shapes.ts'
import type { DiagramContext } from '../editor/context.ts'
import { commonValue, useChosen } from './chosen.ts'
import { ArrowKindPicker, DiagramCommand, RoutingGroup } from './controls.tsx'
import styles from './ribbon.module.css'

interface TabProps {
  context: DiagramContext
}

const DASH_NAMES: Record<Dash, string> = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted', dashdot: 'Dash and dot', none: 'No line' }
const dashOptions = (dashes: readonly Dash[]) => dashes.map((dash) => ({ value: dash, label: DASH_NAMES[dash] }))
const given = (value: number | undefined) => (value === undefined ? {} : { value })

export function openPanel({ session }: DiagramContext, id: string): void {
  if (!session.state.panels.includes(id)) session.togglePanel(id)
}

export function ShapeColour({ nodes, context }: TabProps & { nodes: readonly MapNode[] }) {
  const { palette } = useChosen()
  return (
    <BarColorSwatch
      label="Shape colour (tints fill and line)"
      palette={palette}
      value={commonValue(nodes, (node) => node.color)}
      onChange={(color) => color && setNodes(context.session, { color }, 'color')}
    />
  )
}

/** "None" is a colour of its own: without any, a shape has that of its theme. */
const swatchOf = (colour: string | undefined) => (colour === 'none' ? {} : { value: colour })

export function FillColour({ nodes, context }: TabProps & { nodes: readonly MapNode[] }) {
  const { palette } = useChosen()
  return (
    <BarColorSwatch
      icon="format_color_fill"
      label="Fill"
      allowNone
      palette={palette}
      {...swatchOf(commonValue(nodes, (node) => node.style?.fill))}
      onChange={(fill = 'none') => setStyle(context.session, { fill }, 'fill')}
    />
  )
}

const MIXED = [{ value: '', label: 'Mixed' }]
const SHAPE_GROUPS = SHAPE_CATEGORIES.map((category) => ({
  label: category,
  options: shapesInCategory(category).map(({ id, label }) => ({ value: id, label })),
})).filter(({ options }) => options.length)

function TableSizeGroup({ context, node }: TabProps & { node: MapNode }) {
  const { rows, cols } = tableDims(node)
  const resize = (height: number, width: number) => {
    const cells = Array.from({ length: height }, (_, r) => Array.from({ length: width }, (__, c) => node.cells?.[r]?.[c] ?? ''))
    setNode(context.session, node.id, { cells })
  }
  return (
    <BarGroup label="Table size">
      <BarNumberInput
        label="Rows"
        value={rows}
        min={1}
        max={60}
        width={40}
        suffix="rows"
        onChange={(next) => resize(Math.round(next), cols)}
      />
      <BarNumberInput
        label="Columns"
        value={cols}
        min={1}
        max={20}
        width={40}
        suffix="columns"
        onChange={(next) => resize(rows, Math.round(next))}
      />
    </BarGroup>
  )
}

export function ShapeTab({ context }: TabProps) {
  const { session } = context
  const { nodes, themeId, palette } = useChosen()
  const resolved = nodes.map((node) => resolveNodeStyle(node, themeId))
  const shape = commonValue(nodes, (node) => node.shape)
  const percent = (value: number | undefined) => given(value && Math.round(value * 100))
  const [only] = nodes
  const special = nodes.length === 1 && only ? getShape(only.shape).special : undefined
  return (
    <>
      <BarSelect
        label="Shape type"
        value={shape ?? ''}
        options={shape === undefined ? MIXED : []}
        groups={SHAPE_GROUPS}
        width={130}
        onChange={(next) => setShape(session, next)}
      />
      <hr />
      <ShapeColour nodes={nodes} context={context} />
      <FillColour nodes={nodes} context={context} />
      <BarNumberInput
        label="Fill opacity"
        {...percent(commonValue(resolved, (style) => style.fillOpacity))}
        min={0}
        max={100}
        step={5}
        width={40}
        suffix="%"
        onChange={(next) => setStyle(session, { fillOpacity: next / 100 }, 'fillOpacity')}
      />
      <BarColorSwatch
        icon="border_color"
        label="Line"
        allowNone
        palette={palette}
        {...swatchOf(commonValue(nodes, (node) => node.style?.stroke))}
        onChange={(stroke = 'none') => setStyle(session, { stroke }, 'stroke')}
      />
      <BarNumberInput
        label="Line width"
        {...given(commonValue(resolved, (style) => style.strokeWidth))}
        min={0}
        max={20}
        step={0.5}
        width={38}
        suffix="px"
        onChange={(strokeWidth) => setStyle(session, { strokeWidth })}
      />
      <BarSelect
        label="Line style"
        width={96}
        value={commonValue(resolved, (style) => style.strokeDash) ?? ''}
        options={dashOptions(DASHES)}
        onChange={(dash) => setStyle(session, { strokeDash: dash as Dash })}
      />
      <BarNumberInput
        label="Corners"
        {...given(commonValue(nodes, (node) => node.style?.radius))}
        min={0}
        max={200}
        width={40}
        suffix="px"
        onChange={(radius) => setStyle(session, { radius })}
      />
      <hr />
      <BarNumberInput
        label="Opacity"
        {...percent(commonValue(resolved, (style) => style.opacity))}
        min={10}
        max={100}
        step={5}
        width={40}
        suffix="%"
        onChange={(next) => setStyle(session, { opacity: next / 100 }, 'opacity')}
      />
      <BarToggle
        icon="ev_shadow"
        label="Drop shadow"
        pressed={resolved.length > 0 && resolved.every((style) => style.shadow)}
        onChange={(on) => setStyle(session, { shadow: on || undefined })}
      />
      <DiagramCommand id="copy-style" context={context} />
      <DiagramCommand id="paste-style" context={context} />
      <BarButton icon="format_clear" label="Reset style" onClick={() => setNodes(session, { style: undefined })} />
      <BarDialogButton icon="emoji_symbols" label="Icon" controls="shell-panel-icon" onOpen={() => openPanel(context, 'icon')} />
      {only && special === 'image' && (
        <BarButton icon="image" label="Replace image" showLabel onClick={() => void pickImage(session, only.id)} />
      )}
      {only && special === 'table' && <TableSizeGroup context={context} node={only} />}
    </>
  )
}

export function LineTab({ context }: TabProps) {
  const { session } = context
  const { edges, themeId, palette } = useChosen()
  const resolved = edges.map((edge) => resolveEdgeStyle(edge, themeId))
  const [only] = edges
  const single = edges.length === 1 ? only : undefined
  const swap = () => {
    if (single) setEdges(session, { startArrow: single.endArrow ?? 'arrow', endArrow: single.startArrow ?? 'none' })
  }
  return (
    <>
      <RoutingGroup context={context} edges={edges} />
      <BarColorSwatch
        icon="border_color"
        label="Line colour"
        palette={palette}
        value={commonValue(edges, (edge) => edge.stroke)}
        onChange={(stroke) => setEdges(session, { stroke }, 'stroke')}
      />
      <BarNumberInput
        label="Line width"
        {...given(commonValue(resolved, (style) => style.strokeWidth))}
        min={0.5}
        max={20}
        step={0.5}
        width={38}
        suffix="px"
        onChange={(strokeWidth) => setEdges(session, { strokeWidth })}
      />
      <BarSelect
        label="Pattern"
        width={96}
        value={commonValue(resolved, (style) => style.dash) ?? ''}
        options={dashOptions(DASHES.filter((dash) => dash !== 'none'))}
        onChange={(dash) => setEdges(session, { dash: dash as Dash, style: 'solid' })}
      />
      <hr />
      <ArrowKindPicker
        label="Start"
        value={commonValue(resolved, (style) => style.startArrow)}
        onChange={(startArrow) => setEdges(session, { startArrow })}
      />
      <ArrowKindPicker
        label="End"
        value={commonValue(resolved, (style) => style.endArrow)}
        onChange={(endArrow) => setEdges(session, { endArrow })}
      />
      <BarButton
        icon="swap_horiz"
        label="Swap arrows"
        {...(!single && { disabled: true, disabledReason: 'Select one line.' })}
        onClick={swap}
      />
      <hr />
      {single && (
        <input
          className={styles.label}
          aria-label="Line label"
          placeholder="Line label"
          readOnly={context.readOnly}
          value={single.label ?? ''}
          onKeyDown={(event) => event.stopPropagation()}
          onChange={(event) => setEdges(session, { label: event.target.value || undefined }, `elabel:${single.id}`)}
        />
      )}
      <BarNumberInput
        label="Label size"
        {...given(commonValue(resolved, (style) => style.fontSize))}
        min={6}
        max={72}
        width={38}
        suffix="pt"
        onChange={(fontSize) => setEdges(session, { fontSize })}
      />
      <BarColorSwatch
        icon="format_color_text"
        label="Label colour"
        palette={palette}
        value={commonValue(edges, (edge) => edge.textColor)}
        onChange={(textColor) => setEdges(session, { textColor }, 'textColor')}
      />
      <hr />
      <BarToggle
        icon="animation"
        label="Animated flow"
        pressed={edges.length > 0 && edges.every(({ animated }) => animated)}
        onChange={(on) => setEdges(session, { animated: on || undefined })}
      />
      <BarButton
        icon="restart_alt"
        label="Reset route"
        onClick={() => setEdges(session, { waypoints: undefined, sourceHandle: undefined, targetHandle: undefined })}
      />
      <DiagramCommand id="lock" context={context} />
    </>
  )
}

/** Panels about the first selected shape. */
export function DataTab({ context }: TabProps) {
  const [node] = useChosen().nodes
  const fields = Object.keys(node?.data ?? {}).length
  const open = (id: string) => () => openPanel(context, id)
  return (
    <>
      <BarDialogButton icon="link" label="Link and notes" controls="shell-panel-link" onOpen={open('link')} />
      <BarDialogButton
        icon="data_object"
        label={fields ? `Custom data (${fields})` : 'Custom data'}
        controls="shell-panel-data-fields"
        onOpen={open('data-fields')}
      />
      <BarDialogButton
        icon="table_chart"
        label={node?.binding ? 'Data source (linked)' : 'Data source'}
        controls="shell-panel-binding"
        onOpen={open('binding')}
      />
    </>
  )
}
