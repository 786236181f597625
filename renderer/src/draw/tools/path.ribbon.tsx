// Paths and their anchors, and the options of the tools that work along a trail.
import { useState } from 'react'
import { BarGroup } from '../../editorKit/index.ts'
import { NamedNumber } from '../controls/NamedNumber.tsx'
import { selectedAnchorIndex } from '../core/anchorSelection.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { DrawCommandButton, useDraw } from '../shell/controls.tsx'
import { drawToolById } from './registry.ts'

/** Those whose width can be set. */
const TRAIL_TOOLS = new Set(['smooth', 'pathEraser', 'join'])
const OPEN_AND_CLOSE = [
  ['object.closePath', 'pentagon'],
  ['object.openPath', 'polyline'],
  ['object.reverse', 'swap_horiz'],
] as const
const EDGES = ['left', 'hcenter', 'right', 'top', 'vcenter', 'bottom']

function PathControls({ editor }: { editor: DrawEditor }) {
  const count = useDraw(editor, (state) => selectedAnchorIndex(state).count)
  const [radius, setRadius] = useState(10)
  const button = (id: string, argument?: unknown) => <DrawCommandButton key={id} editor={editor} id={id} argument={argument} />
  return (
    <>
      <TrailOptions editor={editor} />
      <BarGroup label="Path">
        {button('path.join')}
        <DrawCommandButton editor={editor} id="path.average" dialog />
        <DrawCommandButton editor={editor} id="path.simplify" dialog />
        {button('path.cutAtAnchors')}
      </BarGroup>
      <BarGroup label="Open and close">
        {OPEN_AND_CLOSE.map(([id, icon]) => (
          <DrawCommandButton key={id} editor={editor} id={id} icon={icon} />
        ))}
      </BarGroup>
      <BarGroup label={`Anchor points: ${count} selected`}>
        {['path.convertCorner', 'path.convertSmooth', 'path.toggleHandles', 'path.removeAnchors'].map((id) => button(id))}
      </BarGroup>
      <BarGroup label="Align anchor points">{EDGES.map((edge) => button(`path.alignAnchors.${edge}`))}</BarGroup>
      <BarGroup label="Corner">
        <NamedNumber name="Radius" label="Corner radius" value={radius} min={0} suffix="px" width={40} onChange={setRadius} />
        {button('path.cornerRadius', radius)}
      </BarGroup>
    </>
  )
}

function TrailOptions({ editor }: { editor: DrawEditor }) {
  const tool = useDraw(editor, (state) => (TRAIL_TOOLS.has(state.tool) ? state.tool : undefined))
  const { brushSize, smoothFidelity } = useDraw(editor, (state) => state.pathPrefs)
  if (!tool) return null
  const set = (change: object) => editor.run('path.prefs', change)
  return (
    <BarGroup label={`${drawToolById(tool)?.label} options`}>
      {tool === 'smooth' && (
        <NamedNumber
          name="Fidelity"
          label="Fidelity (0 accurate, 100 smooth)"
          value={smoothFidelity}
          min={0}
          max={100}
          width={40}
          onChange={(value) => set({ smoothFidelity: value })}
        />
      )}
      <NamedNumber
        name="Size"
        label="Size"
        value={brushSize}
        min={2}
        max={200}
        suffix="px"
        width={40}
        onChange={(value) => set({ brushSize: value })}
      />
    </BarGroup>
  )
}
export default { id: 'path', tab: 'path', order: 0, render: (editor) => <PathControls editor={editor} /> } satisfies DrawRibbonGroup
