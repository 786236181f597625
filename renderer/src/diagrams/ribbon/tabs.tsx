// The tabs of the bar: for everyday, and for what is selected.
import { isLocked } from '../../../../shared/diagrams/layers.ts'
import { getShape, nodeSize } from '../../../../shared/diagrams/registry.ts'
import { getTheme, THEMES } from '../../../../shared/diagrams/themes.ts'
import type { MapNode, Routing } from '../../../../shared/diagrams/types.ts'
import {
  BarButton,
  BarColorSwatch,
  BarDialogButton,
  BarDropdownMenu,
  BarGroup,
  BarNumberInput,
  BarSelect,
  type RibbonTab,
  runCommand,
} from '../../editorKit/index.ts'
import { align, distribute, flip, matchSize, place, rotate } from '../actions/arrange.ts'
import { applyThemeToAll, setSettings } from '../actions/pages.ts'
import { addShape, setEdges, setNode, showAllHidden } from '../actions/shapes.ts'
import { enlargeText } from '../actions/textStyles.ts'
import type { DiagramContext } from '../editor/context.ts'
import { ALIGNMENTS, COMMON_SHAPES } from '../editor/DiagramMenuBar.tsx'
import { pageOf, useDiagramAtRest } from '../editor/session.ts'
import { commonValue, useChosen } from './chosen.ts'
import { AlignDistributeGroup, ArrowKindPicker, DiagramCommand, LayoutMenu, RoutingGroup, TextStyleGroup } from './controls.tsx'
import styles from './ribbon.module.css'
import { DataTab, FillColour, LineTab, openPanel, ShapeColour, ShapeTab } from './selectionTabs.tsx'

export interface RibbonContext extends DiagramContext {
  hasShapes: boolean
  hasLines: boolean
}
interface TabProps {
  context: DiagramContext
}

function FormatTab({ context }: TabProps) {
  const { session } = context
  const { nodes, edges, palette } = useChosen()
  const [first] = nodes
  return (
    <>
      {first && (
        <>
          <TextStyleGroup context={context} compact />
          <BarButton icon="format_size" label="Larger text" onClick={() => enlargeText(session)} />
          <hr />
          <FillColour nodes={nodes} context={context} />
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
            onChange={(stroke) => setEdges(session, { stroke }, 'stroke')}
          />
        </>
      )}
      {!first && !edges.length && <span className={styles.hint}>Select a shape or line to format it</span>}
      <hr />
      <DiagramCommand id="front" context={context} />
      <DiagramCommand id="back" context={context} />
      <DiagramCommand id="group" context={context} />
      <BarDropdownMenu
        icon="align_horizontal_left"
        label="Align and distribute"
        showLabel={false}
        {...(nodes.length < 2 && { disabled: true, disabledReason: 'Select two or more shapes.' })}
        items={[
          ...ALIGNMENTS.map(([mode, label, icon]) => ({ label, icon, run: () => align(session, mode) })),
          'sep',
          { label: 'Distribute horizontally', icon: 'horizontal_distribute', run: () => distribute(session, 'h') },
          { label: 'Distribute vertically', icon: 'vertical_distribute', run: () => distribute(session, 'v') },
        ]}
      />
      <DiagramCommand id="tidy" context={context} />
      <LayoutMenu context={context} />
    </>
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
        <DiagramCommand key={id} id={id} context={context} showLabel />
      ))}
      <hr />
      {['insert-template', 'insert-from-table', 'insert-widget', 'insert-mermaid', 'ai-diagram'].map((id) => {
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
      <DiagramCommand id="new-page" context={context} showLabel />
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
      {...(isLocked(node, session.page.layers) && { disabled: true, disabledReason: 'This shape is locked.' })}
      onChange={(next) => {
        const patch = change(Math.round(next))
        // With all that lies in it, as when it is dragged.
        if ('x' in patch || 'y' in patch) place(session, new Map([[node.id, { x: node.x, y: node.y, ...patch }]]), `place ${node.id}`)
        else setNode(session, node.id, patch)
      }}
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
        <DiagramCommand key={id} id={id} context={context} />
      ))}
      <hr />
      {['group', 'ungroup', 'lock', 'hide'].map((id) => (
        <DiagramCommand key={id} id={id} context={context} />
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
      <DiagramCommand id="tidy" context={context} />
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
        palette={theme.palette}
        value={background}
        onChange={(next) => setSettings(session, { background: next }, 'background')}
      />
      <DiagramCommand id="grid" context={context} />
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
        <DiagramCommand key={id} id={id} context={context} />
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
      <DiagramCommand id="line-jumps" context={context} />
      <hr />
      <span className={styles.hint}>{counts}</span>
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
