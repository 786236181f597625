// The parts that several tabs of the bar share.
import type { LayoutAlgorithm, LayoutDirection } from '../../../../shared/diagrams/layout/layoutDiagram.ts'
import { ARROW_KINDS, arrowHeadPath } from '../../../../shared/diagrams/routing/arrowHeads.ts'
import { resolveNodeStyle } from '../../../../shared/diagrams/styles.ts'
import { THEMES } from '../../../../shared/diagrams/themes.ts'
import type { ArrowKind, MapEdge, Routing } from '../../../../shared/diagrams/types.ts'
import {
  BarButton,
  BarColorSwatch,
  BarDropdownMenu,
  BarGroup,
  BarNumberInput,
  BarToggle,
  CommandButton,
  commandState,
  FontPicker,
  fontName,
} from '../../editorKit/index.ts'
import { align, distribute, layout } from '../actions/arrange.ts'
import { setEdges, setStyle } from '../actions/shapes.ts'
import { textStyleOn, toggleTextStyle } from '../actions/textStyles.ts'
import type { DiagramContext } from '../editor/context.ts'
import { ALIGNMENTS } from '../editor/DiagramMenuBar.tsx'
import { useDiagramAtRest } from '../editor/session.ts'
import { commonValue, useChosen } from './chosen.ts'

export function DiagramCommand({ id, context, showLabel }: { id: string; context: DiagramContext; showLabel?: boolean }) {
  const command = context.commands.get(`dg-${id}`)
  useDiagramAtRest(() => commandState(command))
  return command && <CommandButton command={command} testid={`diagram-bar-${id}`} showLabel={showLabel} />
}

const THEME_FONTS = [...new Map(THEMES.map(({ fontFamily }) => [fontFamily, fontName(fontFamily)]))].map(([value, label]) => ({
  value,
  label,
}))

export function TextStyleGroup({ context, compact = false }: { context: DiagramContext; compact?: boolean }) {
  const { session } = context
  const { nodes, themeId, palette } = useChosen()
  const resolved = nodes.map((node) => resolveNodeStyle(node, themeId))
  const fontSize = commonValue(resolved, (style) => style.fontSize)
  const horizontal = commonValue(resolved, (style) => style.textAlign)
  const vertical = commonValue(resolved, (style) => style.vAlign)
  const own = commonValue(nodes, (node) => node.style?.textColor)
  const font = commonValue(resolved, (style) => style.fontFamily)
  return (
    <BarGroup label="Text">
      <FontPicker
        value={font ?? ''}
        {...(font === undefined && { mixed: true })}
        extra={THEME_FONTS}
        width={compact ? 96 : 130}
        onChange={(fontFamily) => setStyle(session, { fontFamily: fontFamily || undefined })}
      />
      <BarNumberInput
        label="Font size"
        semantic="font-size"
        {...(fontSize !== undefined && { value: fontSize })}
        min={6}
        max={200}
        width={36}
        suffix="pt"
        onChange={(size) => setStyle(session, { fontSize: size })}
      />
      {(['bold', 'italic', 'underline'] as const).map((id) => (
        <DiagramCommand key={id} id={id} context={context} />
      ))}
      {!compact && (
        <BarToggle
          icon="strikethrough_s"
          label="Strikethrough"
          pressed={textStyleOn(session, 'strike')}
          onChange={() => toggleTextStyle(session, 'strike')}
        />
      )}
      <BarColorSwatch
        icon="format_color_text"
        label="Text colour"
        value={own}
        palette={palette}
        onChange={(textColor) => setStyle(session, { textColor }, 'textColor')}
      />
      {(['left', 'center', 'right'] as const).map((textAlign) => (
        <BarToggle
          key={textAlign}
          icon={`format_align_${textAlign}`}
          label={`Align ${textAlign === 'center' ? 'centre' : textAlign}`}
          pressed={horizontal === textAlign}
          onChange={() => setStyle(session, { textAlign })}
        />
      ))}
      {!compact &&
        (
          [
            ['top', 'at the top'],
            ['middle', 'in the middle'],
            ['bottom', 'at the bottom'],
          ] as const
        ).map(([vAlign, words]) => (
          <BarToggle
            key={vAlign}
            icon={`vertical_align_${vAlign === 'middle' ? 'center' : vAlign}`}
            label={`Text ${words}`}
            pressed={vertical === vAlign}
            onChange={() => setStyle(session, { vAlign })}
          />
        ))}
    </BarGroup>
  )
}

const ROUTES: readonly (readonly [Routing, string, string])[] = [
  ['orthogonal', 'Right-angle', 'turn_right'],
  ['curved', 'Curved', 'gesture'],
  ['straight', 'Straight', 'horizontal_rule'],
]

export function RoutingGroup({ context, edges }: { context: DiagramContext; edges: readonly MapEdge[] }) {
  const { session } = context
  const fallback = session.settings.defaultRouting ?? 'orthogonal'
  const routing = commonValue(edges, (edge) => edge.routing ?? fallback)
  return (
    <BarGroup label="Route">
      {ROUTES.map(([kind, label, icon]) => (
        <BarToggle
          key={kind}
          icon={icon}
          label={label}
          pressed={routing === kind}
          onChange={() => setEdges(session, { routing: kind, waypoints: undefined })}
        />
      ))}
    </BarGroup>
  )
}

const ARROW_NAMES: Record<ArrowKind, string> = {
  none: 'None',
  arrow: 'Arrow',
  open: 'Open arrow',
  triangle: 'Hollow triangle',
  diamond: 'Diamond',
  diamondOpen: 'Hollow diamond',
  circle: 'Dot',
  circleOpen: 'Hollow dot',
  bar: 'Bar',
  crowOne: 'One',
  crowMany: 'Many',
  crowOneOrMany: 'One or many',
  crowZeroOrOne: 'None or one',
  crowZeroOrMany: 'None or many',
}

export function LineEndGlyph({ kind }: { kind: ArrowKind }) {
  const parts = arrowHeadPath(kind, { x: 34, y: 8 }, 0, 8)
  return (
    <svg width={40} height={16} aria-hidden="true" fill="none" stroke="currentColor">
      <path d="M2 8H34" strokeWidth={1.5} />
      {parts.map(({ d, fill }) => (
        <path key={d} d={d} strokeWidth={1.2} fill={{ stroke: 'currentColor', background: 'var(--surface-raised)', none: 'none' }[fill]} />
      ))}
    </svg>
  )
}

export function ArrowKindPicker({
  label,
  value,
  onChange,
}: {
  label: string
  value: ArrowKind | undefined
  onChange: (kind: ArrowKind) => void
}) {
  return (
    <BarDropdownMenu
      label={`${label} — the end of the line`}
      valueLabel={`${label}: ${value === undefined ? 'Mixed' : ARROW_NAMES[value]}`}
      items={ARROW_KINDS.map((kind) => ({
        label: ARROW_NAMES[kind],
        preview: <LineEndGlyph kind={kind} />,
        active: kind === value,
        run: () => onChange(kind),
      }))}
    />
  )
}

const LAYOUTS: readonly (readonly [string, string, LayoutAlgorithm, LayoutDirection] | 'sep')[] = [
  ['Hierarchy, top to bottom', 'south', 'layered', 'TB'],
  ['Hierarchy, left to right', 'east', 'layered', 'LR'],
  ['Hierarchy, bottom to top', 'north', 'layered', 'BT'],
  ['Hierarchy, right to left', 'west', 'layered', 'RL'],
  'sep',
  ['Tree (org chart)', 'account_tree', 'tree', 'TB'],
  ['Mind map', 'hub', 'mindmap', 'LR'],
  ['Radial', 'radar', 'radial', 'TB'],
  ['Organic', 'bubble_chart', 'organic', 'TB'],
  ['Grid', 'grid_view', 'grid', 'TB'],
]

export const LayoutMenu = ({ context }: { context: DiagramContext }) => (
  <BarDropdownMenu
    icon="account_tree"
    label="Layout"
    testid="diagram-layout"
    items={LAYOUTS.map((entry) => {
      if (entry === 'sep') return entry
      const [label, icon, algorithm, direction] = entry
      return { label, icon, run: () => layout(context.session, algorithm, direction) }
    })}
  />
)

export function AlignDistributeGroup({ context }: { context: DiagramContext }) {
  const { session } = context
  const count = useDiagramAtRest((state) => state.selection.nodes.size)
  const off = (least: number, words: string) => (count < least ? { disabled: true, disabledReason: `Select ${words} or more shapes.` } : {})
  return (
    <BarGroup label="Align and distribute">
      {ALIGNMENTS.map(([mode, label, icon]) => (
        <BarButton key={mode} icon={icon} label={`Align ${label.toLowerCase()}`} {...off(2, 'two')} onClick={() => align(session, mode)} />
      ))}
      <BarButton
        icon="horizontal_distribute"
        label="Distribute horizontally"
        {...off(3, 'three')}
        onClick={() => distribute(session, 'h')}
      />
      <BarButton icon="vertical_distribute" label="Distribute vertically" {...off(3, 'three')} onClick={() => distribute(session, 'v')} />
    </BarGroup>
  )
}
