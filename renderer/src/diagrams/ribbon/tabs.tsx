// The tabs of the bar: for everyday, and for what is selected.
import { getShape, nodeSize, SHAPE_CATEGORIES, shapesInCategory } from '../../../../shared/diagram/registry.ts'
import { resolveEdgeStyle, resolveNodeStyle, tableDims } from '../../../../shared/diagram/styles.ts'
import { getTheme, THEMES } from '../../../../shared/diagram/themes.ts'
import { DASHES, type Dash, type MapNode, type Routing } from '../../../../shared/diagram/types.ts'
import {
  BarButton,
  BarColorSwatch,
  BarDialogButton,
  BarDropdownMenu,
  BarGroup,
  BarNumberInput,
  BarSelect,
  BarToggle,
  type RibbonTab,
  runCommand,
} from '../../office/index.ts'
import { pickImage } from '../actions/interchange.ts'
import { applyThemeToAll, setSettings } from '../actions/pages.ts'
import {
  addShape,
  align,
  distribute,
  flip,
  matchSize,
  rotate,
  setEdges,
  setNode,
  setNodes,
  setStyle,
  showAllHidden,
} from '../actions/shapes.ts'
import type { DiagramContext } from '../editor/context.ts'
import { ALIGNMENTS, COMMON_SHAPES } from '../editor/DiagramMenuBar.tsx'
import { pageOf, useDiagramAtRest } from '../editor/session.ts'
import { commonValue, useChosen } from './chosen.ts'
import { AlignDistributeGroup, ArrowKindPicker, CommandButton, LayoutMenu, RoutingGroup, TextStyleGroup } from './controls.tsx'
import styles from './ribbon.module.css'

export interface RibbonContext extends DiagramContext {
  hasShapes: boolean
  hasLines: boolean
}
interface TabProps {
  context: DiagramContext
}

const DASH_NAMES: Record<Dash, string> = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted', dashdot: 'Dash and dot', none: 'No line' }
const dashOptions = (dashes: readonly Dash[]) => dashes.map((dash) => ({ value: dash, label: DASH_NAMES[dash] }))
const given = (value: number | undefined) => (value === undefined ? {} : { value })

function FormatTab({ context }: TabProps) {
  const { session } = context
  const { nodes, edges, themeId, palette } = useChosen()
  const [first] = nodes
  return (
    <>
      {first && (
        <>
          <TextStyleGroup context={context} compact />
          <BarButton
            icon="format_size"
            label="Larger text"
            onClick={() => setStyle(session, { fontSize: Math.min(200, resolveNodeStyle(first, themeId).fontSize + 2) })}
          />
          <hr />
          <BarColorSwatch
            icon="format_color_fill"
            label="Fill"
            allowNone
            palette={palette}
            value={commonValue(nodes, (node) => node.style?.fill)}
            onChange={(fill) => setStyle(session, { fill })}
          />
          <ShapeColour nodes={nodes} context={context} />
        </>
      )}
      {edges.length > 0 && (
        <>
          {first && <hr />}
          <RoutingGroup context={context} edges={edges} />
          <BarColorSwatch
            icon="border_color"
            label="Line colour"
            palette={palette}
            value={commonValue(edges, (edge) => edge.stroke)}
            onChange={(stroke) => setEdges(session, { stroke })}
          />
        </>
      )}
      {!first && !edges.length && <span className={styles.hint}>Select a shape or line to format it</span>}
      <hr />
      <CommandButton id="front" context={context} />
      <CommandButton id="back" context={context} />
      <CommandButton id="group" context={context} />
      <BarDropdownMenu
        icon="align_horizontal_left"
        label="Align and distribute"
        showLabel={false}
        items={[
          ...ALIGNMENTS.map(([mode, label, icon]) => ({ label, icon, run: () => align(session, mode) })),
          'sep',
          { label: 'Distribute horizontally', icon: 'horizontal_distribute', run: () => distribute(session, 'h') },
          { label: 'Distribute vertically', icon: 'vertical_distribute', run: () => distribute(session, 'v') },
        ]}
      />
      <CommandButton id="tidy" context={context} />
      <LayoutMenu context={context} />
    </>
  )
}

function ShapeColour({ nodes, context }: TabProps & { nodes: readonly MapNode[] }) {
  const { palette } = useChosen()
  return (
    <BarColorSwatch
      label="Shape colour (tints fill and line)"
      palette={palette}
      value={commonValue(nodes, (node) => node.color)}
      onChange={(color) => color && setNodes(context.session, { color })}
    />
  )
}

function InsertTab({ context }: TabProps) {
  const { session } = context
  return (
    <>
      <BarDropdownMenu
        icon="category"
        label="Shapes"
        items={[
          ...COMMON_SHAPES.map((id) => ({ label: getShape(id).label, run: () => addShape(session, id) })),
          'sep',
          {
            label: 'All shapes, icons and images…',
            run: () => openPanel(context, 'library'),
          },
        ]}
      />
      {['insert-text', 'insert-table', 'insert-sticky', 'insert-swimlane', 'insert-image'].map((id) => (
        <CommandButton key={id} id={id} context={context} showLabel />
      ))}
      <hr />
      {['insert-template', 'insert-from-table', 'insert-widget', 'insert-mermaid'].map((id) => {
        const command = context.commands.get(`dg-${id}`)
        if (!command) return null
        return (
          <BarDialogButton
            key={id}
            label={command.label}
            {...(command.icon && { icon: command.icon })}
            onOpen={() => runCommand(command)}
          />
        )
      })}
      <hr />
      <CommandButton id="new-page" context={context} showLabel />
    </>
  )
}

function Geometry({ context, node }: TabProps & { node: MapNode }) {
  const { session } = context
  const { w, h } = nodeSize(node)
  const field = (label: string, value: number, change: (value: number) => Partial<MapNode> | { rotation: undefined }, more = {}) => (
    <BarNumberInput
      key={label}
      label={label}
      value={Math.round(value)}
      width={44}
      onChange={(next) => setNode(session, node.id, change(Math.round(next)))}
      {...more}
    />
  )
  const turned = (degrees: number) => ({ rotation: ((degrees % 360) + 360) % 360 || undefined }) as Partial<MapNode>
  return (
    <BarGroup label="Position and size">
      <span className={styles.letter}>X</span>
      {field('X', node.x, (x) => ({ x }))}
      <span className={styles.letter}>Y</span>
      {field('Y', node.y, (y) => ({ y }))}
      <span className={styles.letter}>W</span>
      {field('Width', w, (width) => ({ width }), { min: 8 })}
      <span className={styles.letter}>H</span>
      {field('Height', h, (height) => ({ height }), { min: 8 })}
      {field('Rotation', node.rotation ?? 0, turned, { suffix: '°', width: 36 })}
    </BarGroup>
  )
}

function ArrangeTab({ context }: TabProps) {
  const { session } = context
  const { nodes } = useChosen()
  const hidden = useDiagramAtRest((state) => pageOf(state).nodes.filter((node) => node.hidden).length)
  const off = nodes.length ? {} : { disabled: true, disabledReason: 'Select a shape first.' }
  const [only] = nodes
  return (
    <>
      {only && nodes.length === 1 && (
        <>
          <Geometry context={context} node={only} />
          <hr />
        </>
      )}
      <BarButton icon="rotate_left" label="Rotate 90° left" {...off} onClick={() => rotate(session, -90)} />
      <BarButton icon="rotate_right" label="Rotate 90° right" {...off} onClick={() => rotate(session, 90)} />
      <BarButton icon="flip" label="Flip horizontally" {...off} onClick={() => flip(session, 'x')} />
      <BarButton icon="swap_vert" label="Flip vertically" {...off} onClick={() => flip(session, 'y')} />
      <hr />
      {['front', 'forward', 'backward', 'back'].map((id) => (
        <CommandButton key={id} id={id} context={context} />
      ))}
      <hr />
      {['group', 'ungroup', 'lock', 'hide'].map((id) => (
        <CommandButton key={id} id={id} context={context} />
      ))}
      <BarButton
        icon="visibility"
        label={hidden ? `Show all hidden (${hidden})` : 'Show all hidden'}
        showLabel={hidden > 0}
        {...(!hidden && { disabled: true, disabledReason: 'Nothing is hidden.' })}
        onClick={() => showAllHidden(session)}
      />
      <hr />
      <AlignDistributeGroup context={context} />
      <BarDropdownMenu
        icon="fit_screen"
        label="Match size"
        showLabel={false}
        {...(nodes.length < 2 && { disabled: true, disabledReason: 'Select two or more shapes.' })}
        items={[
          { label: 'Same width', run: () => matchSize(session, 'width') },
          { label: 'Same height', run: () => matchSize(session, 'height') },
          { label: 'Same size', run: () => matchSize(session, 'both') },
        ]}
      />
      <hr />
      <CommandButton id="tidy" context={context} />
      <LayoutMenu context={context} />
    </>
  )
}

const ROUTING_OPTIONS: readonly { value: Routing; label: string }[] = [
  { value: 'orthogonal', label: 'Right-angle' },
  { value: 'curved', label: 'Curved' },
  { value: 'straight', label: 'Straight' },
]

function PageTab({ context }: TabProps) {
  const { session } = context
  const settings = useDiagramAtRest(({ body }) => body.settings) ?? {}
  const counts = useDiagramAtRest((state) => {
    const { nodes, edges } = pageOf(state)
    const linked = nodes.filter(({ binding }) => binding).length
    const word = (count: number, one: string) => `${count} ${one}${count === 1 ? '' : 's'}`
    return `${word(nodes.length, 'shape')} · ${word(edges.length, 'line')}${linked ? ` · ${linked} linked to data` : ''}`
  })
  const theme = getTheme(settings.theme)
  const [usual] = THEMES
  const background = settings.background
  return (
    <>
      <BarDropdownMenu
        icon="palette"
        label="Theme"
        valueLabel={`Theme: ${theme.name}`}
        testid="diagram-theme"
        items={THEMES.map(({ id, name }) => ({
          label: name,
          active: id === theme.id,
          run: () => setSettings(session, { theme: id === usual.id ? undefined : id }),
        }))}
      />
      <BarButton label="Apply theme to every shape" showLabel onClick={() => applyThemeToAll(session, settings.theme)} />
      <hr />
      <BarColorSwatch
        icon="format_color_fill"
        label="Background"
        allowNone
        palette={['#ffffff', '#f8fafc', '#fefce8', '#f0fdf4', '#eff6ff', '#faf5ff', '#1c1917', '#0f172a']}
        value={background}
        onChange={(next) => setSettings(session, { background: next })}
      />
      <CommandButton id="grid" context={context} />
      <BarNumberInput
        label="Grid size"
        value={settings.gridSize ?? 16}
        min={4}
        max={100}
        width={36}
        suffix="px"
        onChange={(size) => setSettings(session, { gridSize: size === 16 ? undefined : size })}
      />
      {['snap', 'guides', 'minimap'].map((id) => (
        <CommandButton key={id} id={id} context={context} />
      ))}
      <hr />
      <span className={styles.letter}>New lines</span>
      <BarSelect
        label="New lines"
        value={settings.defaultRouting ?? 'orthogonal'}
        options={ROUTING_OPTIONS}
        onChange={(next) => setSettings(session, { defaultRouting: next === 'orthogonal' ? undefined : (next as Routing) })}
      />
      <ArrowKindPicker
        label="Arrow"
        value={settings.defaultEndArrow ?? 'arrow'}
        onChange={(kind) => setSettings(session, { defaultEndArrow: kind === 'arrow' ? undefined : kind })}
      />
      <CommandButton id="line-jumps" context={context} />
      <hr />
      <span className={styles.hint}>{counts}</span>
    </>
  )
}

const SHAPE_OPTIONS = SHAPE_CATEGORIES.map((category) => ({ category, shapes: shapesInCategory(category) })).filter(
  ({ shapes }) => shapes.length,
)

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

function ShapeTab({ context }: TabProps) {
  const { session, readOnly } = context
  const { nodes, themeId, palette } = useChosen()
  const resolved = nodes.map((node) => resolveNodeStyle(node, themeId))
  const shape = commonValue(nodes, (node) => node.shape)
  const percent = (value: number | undefined) => (value === undefined ? 100 : Math.round(value * 100))
  const [only] = nodes
  const special = nodes.length === 1 && only ? getShape(only.shape).special : undefined
  return (
    <>
      <select
        className={styles.shapes}
        aria-label="Shape type"
        disabled={readOnly}
        value={shape ?? ''}
        onKeyDown={(event) => event.stopPropagation()}
        onChange={(event) => setNodes(session, { shape: event.target.value })}
      >
        {shape === undefined && <option value="">Mixed</option>}
        {SHAPE_OPTIONS.map(({ category, shapes }) => (
          <optgroup key={category} label={category}>
            {shapes.map(({ id, label }) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </optgroup>
        ))}
      </select>
      <hr />
      <ShapeColour nodes={nodes} context={context} />
      <BarColorSwatch
        icon="format_color_fill"
        label="Fill"
        allowNone
        palette={palette}
        value={commonValue(nodes, (node) => node.style?.fill)}
        onChange={(fill) => setStyle(session, { fill })}
      />
      <BarNumberInput
        label="Fill opacity"
        value={percent(commonValue(resolved, (style) => style.fillOpacity))}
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
        value={commonValue(nodes, (node) => node.style?.stroke)}
        onChange={(stroke) => setStyle(session, { stroke })}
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
        value={commonValue(resolved, (style) => style.strokeDash) ?? 'solid'}
        options={dashOptions(DASHES)}
        onChange={(dash) => setStyle(session, { strokeDash: dash as Dash })}
      />
      <hr />
      <BarNumberInput
        label="Opacity"
        value={percent(commonValue(resolved, (style) => style.opacity))}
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
      <CommandButton id="copy-style" context={context} />
      <CommandButton id="paste-style" context={context} />
      <BarButton icon="format_clear" label="Reset style" onClick={() => setNodes(session, { style: undefined })} />
      <BarDialogButton icon="emoji_symbols" label="Icon" controls="shell-panel-icon" onOpen={() => openPanel(context, 'icon')} />
      {only && special === 'image' && (
        <BarButton icon="image" label="Replace image" showLabel onClick={() => void pickImage(session, only.id)} />
      )}
      {only && special === 'table' && <TableSizeGroup context={context} node={only} />}
    </>
  )
}

function LineTab({ context }: TabProps) {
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
        onChange={(stroke) => setEdges(session, { stroke })}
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
        value={commonValue(resolved, (style) => style.dash) ?? 'solid'}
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
        onChange={(textColor) => setEdges(session, { textColor })}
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
      <CommandButton id="lock" context={context} />
    </>
  )
}

function openPanel({ session }: DiagramContext, id: string): void {
  if (!session.state.panels.includes(id)) session.togglePanel(id)
}

/** Panels about the first selected shape. */
function DataTab({ context }: TabProps) {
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

export const DIAGRAM_TABS: readonly RibbonTab<RibbonContext>[] = [
  { id: 'home', label: 'Format', render: (context) => <FormatTab context={context} /> },
  { id: 'insert', label: 'Insert', render: (context) => <InsertTab context={context} /> },
  { id: 'arrange', label: 'Arrange', render: (context) => <ArrangeTab context={context} /> },
  { id: 'page', label: 'Page', render: (context) => <PageTab context={context} /> },
  {
    id: 'shape',
    label: 'Shape',
    contextual: true,
    visible: ({ hasShapes }) => hasShapes,
    render: (context) => <ShapeTab context={context} />,
  },
  {
    id: 'text',
    label: 'Text',
    contextual: true,
    visible: ({ hasShapes }) => hasShapes,
    render: (context) => <TextStyleGroup context={context} />,
  },
  {
    id: 'data',
    label: 'Data',
    contextual: true,
    visible: ({ hasShapes }) => hasShapes,
    render: (context) => <DataTab context={context} />,
  },
  { id: 'line', label: 'Line', contextual: true, visible: ({ hasLines }) => hasLines, render: (context) => <LineTab context={context} /> },
]
