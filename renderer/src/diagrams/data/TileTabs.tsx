// Applications and tools of the suite as shapes, each bound to what it stands for.
import { useState } from 'react'
import { newDiagramId } from '../../../../shared/diagrams/pages.ts'
import type { MapBindingSource, MapNode } from '../../../../shared/diagrams/types.ts'
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import { type EntityRef, sectionEntityRef } from '../../lib/catalogue/entityVisual.ts'
import { NAV_SECTIONS } from '../../lib/catalogue/navSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { WIDGET_KIND_LIST } from '../../lib/widgetKinds.ts'
import { addNodes, insertionCorner } from '../actions/shapes.ts'
import styles from '../dialogs/dialogs.module.css'
import type { DiagramSession } from '../editor/session.ts'

interface Tile {
  id: string
  label: string
  icon: string
  /** Whose picture stands in the list; the shape has the icon. */
  entity?: EntityRef
  source: MapBindingSource
}

const glyph = (icon: string, otherwise: string) => (icon.startsWith('ombrix:') ? otherwise : icon)
const APPS: readonly Tile[] = Object.entries(NAV_SECTIONS).flatMap(([segment, sections]) =>
  sections.map(({ key, label, icon }): Tile => {
    const appId = `${segment}:${key}`
    const entity = sectionEntityRef(segment, key)
    return { id: appId, label, icon: glyph(icon, 'apps'), ...(entity && { entity }), source: { kind: 'app', appId } }
  }),
)
const TOOLS: readonly Tile[] = WIDGET_KIND_LIST.filter(({ category }) => category === 'Tools').map(
  ({ kind, label, icon }): Tile => ({ id: kind, label, icon: glyph(icon, 'construction'), source: { kind: 'tool', toolId: kind } }),
)

interface TileTabProps {
  session: DiagramSession
  onDone: () => void
}

const ROW = 4
const [ACROSS, DOWN] = [180, 100]

interface TilePickerProps extends TileTabProps {
  words: string
  noun: string
  tiles: readonly Tile[]
  look: Pick<MapNode, 'shape' | 'color'>
}

function TilePicker({ words, noun, tiles, look, session, onDone }: TilePickerProps) {
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const toggle = (id: string) => {
    const next = new Set(chosen)
    if (!next.delete(id)) next.add(id)
    setChosen(next)
  }
  const add = () => {
    const from = insertionCorner(session, { w: Math.min(ROW, chosen.size) * ACROSS, h: Math.ceil(chosen.size / ROW) * DOWN })
    const nodes = tiles
      .filter(({ id }) => chosen.has(id))
      .map(({ label, icon, source }, at): MapNode => {
        const [x, y] = [from.x + (at % ROW) * ACROSS, from.y + Math.floor(at / ROW) * DOWN]
        return { id: newDiagramId('n'), x, y, label, icon, ...look, binding: { source } }
      })
    addNodes(session, nodes)
    onDone()
  }
  return (
    <>
      <p>{words}</p>
      <div className={styles.tiles}>
        {tiles.map(({ id, label, icon, entity }) => (
          <span key={id}>
            {entity ? <EntityIcon {...entity} size={18} fallback={icon} /> : <SymbolIcon name={icon} size={18} />}
            <Check label={label} checked={chosen.has(id)} onChange={() => toggle(id)} />
          </span>
        ))}
      </div>
      <div className={styles.actions}>
        <Button tone="primary" disabled={!chosen.size} onClick={add}>
          Add {chosen.size || ''} {noun}
          {chosen.size === 1 ? '' : 's'}
        </Button>
      </div>
    </>
  )
}

export const AppTilePicker = (props: TileTabProps) => (
  <TilePicker
    {...props}
    words="Add Ombrix apps to the diagram, for example to map how your team’s work flows between them. Each tile stays linked to its app."
    noun="app"
    tiles={APPS}
    look={{ shape: 'app-tile', color: '#7c3aed' }}
  />
)
export const ToolTilePicker = (props: TileTabProps) => (
  <TilePicker
    {...props}
    words="Add Ombrix tools as shapes, to plan which tools a workflow uses. To show a live tool’s content, embed it from the Work widgets tab instead."
    noun="tool"
    tiles={TOOLS}
    look={{ shape: 'tool-tile', color: '#0891b2' }}
  />
)
