// The layers, topmost first.
import { DRAW_BLEND_MODES } from '../../../../shared/draw/doc/colours.ts'
import type { DrawLayer } from '../../../../shared/draw/doc/types.ts'
import { LayerRow } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { blendLabel } from '../controls/blendLabel.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawPanel } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { getDrawTool } from '../tools/registry.ts'
import styles from './panels.module.css'

function Layers({ editor }: { editor: DrawEditor }) {
  const layers = useDraw(editor, (state) => state.doc.layers)
  const activeId = useDraw(editor, (state) => state.doc.activeLayerId)
  const readOnly = useDraw(editor, (state) => state.readOnly)
  const active = layers.find(({ id }) => id === activeId)
  const patch = (id: string, change: Partial<DrawLayer>) => editor.run('layer.patch', { id, patch: change })
  return (
    <div className={styles.layers}>
      <div className={styles.head}>
        <span>
          {layers.length} layer{layers.length === 1 ? '' : 's'}
        </span>
        <IconButton icon="add" label="New vector layer" small disabled={readOnly} onClick={() => editor.run('layer.newVector')} />
        {getDrawTool('brush') && (
          <IconButton icon="brush" label="New paint layer" small disabled={readOnly} onClick={() => editor.run('layer.newRaster')} />
        )}
      </div>
      {active && (
        <div className={styles.set}>
          <select
            aria-label="Blend"
            value={active.blend}
            disabled={readOnly}
            onChange={(event) => editor.run('layer.patch', { id: active.id, patch: { blend: event.target.value } })}
          >
            {DRAW_BLEND_MODES.map((mode) => (
              <option key={mode} value={mode}>
                {blendLabel(mode)}
              </option>
            ))}
          </select>
          <input
            type="range"
            aria-label="Opacity"
            min={0}
            max={100}
            disabled={readOnly}
            value={Math.round(active.opacity * 100)}
            onChange={(event) => patch(active.id, { opacity: Number(event.target.value) / 100 })}
          />
          <span>{Math.round(active.opacity * 100)}%</span>
        </div>
      )}
      <ul>
        {layers.toReversed().map((layer) => (
          <LayerRow
            key={layer.id}
            name={layer.name}
            visible={layer.visible}
            locked={layer.locked}
            disabled={readOnly}
            chosen={layer.id === activeId}
            lead={<SymbolIcon name={layer.kind === 'raster' ? 'brush' : 'category'} size={16} />}
            {...(layer.opacity < 1 && { detail: `${Math.round(layer.opacity * 100)}%` })}
            onVisible={(visible) => patch(layer.id, { visible })}
            onLocked={(locked) => patch(layer.id, { locked })}
            onRename={(name) => patch(layer.id, { name })}
            onChoose={() => editor.run('layer.activate', layer.id)}
          >
            {!readOnly && <Tools editor={editor} layer={layer} count={layers.length} />}
          </LayerRow>
        ))}
      </ul>
    </div>
  )
}

function Tools({ editor, layer: { id }, count }: { editor: DrawEditor; layer: DrawLayer; count: number }) {
  const isLast = count < 2
  return (
    <span className={styles.tools}>
      <IconButton icon="arrow_upward" label="Move layer up" small onClick={() => editor.run('layer.move', { id, delta: 1 })} />
      <IconButton icon="arrow_downward" label="Move layer down" small onClick={() => editor.run('layer.move', { id, delta: -1 })} />
      <IconButton icon="control_point_duplicate" label="Duplicate layer" small onClick={() => editor.run('layer.duplicate', id)} />
      <IconButton
        icon="delete"
        label={isLast ? 'A document needs at least one layer' : 'Delete layer'}
        small
        disabled={isLast}
        onClick={() => editor.run('layer.delete', id)}
      />
    </span>
  )
}
export default { id: 'layers', title: 'Layers', icon: 'layers', order: 10, Body: Layers } satisfies DrawPanel
