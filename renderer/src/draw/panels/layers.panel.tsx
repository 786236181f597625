// The layers, topmost first.
import { DRAW_BLEND_MODES } from '../../../../shared/draw/doc/colours.ts'
import type { DrawLayer } from '../../../../shared/draw/doc/types.ts'
import { LayerRow } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { blendLabel } from '../controls/blendLabel.ts'
import { useOnePress } from '../controls/onePress.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawPanel } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { getDrawTool } from '../tools/registry.ts'
import styles from './panels.module.css'

function Layers({ editor }: { editor: DrawEditor }) {
  const layers = useDraw(editor, (state) => state.doc.layers)
  const activeId = useDraw(editor, (state) => state.doc.activeLayerId)
  const readOnly = useDraw(editor, (state) => state.readOnly)
  const press = useOnePress(editor)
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
        <div className={styles.set} {...press.whole}>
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
            onChange={(event) => press.change(() => patch(active.id, { opacity: Number(event.target.value) / 100 }))}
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
            onRename={(name, naming) => editor.history.together(naming, () => patch(layer.id, { name }))}
            onChoose={() => editor.run('layer.activate', layer.id)}
          >
            {!readOnly && <Tools editor={editor} layer={layer} at={layers.indexOf(layer)} count={layers.length} />}
          </LayerRow>
        ))}
      </ul>
    </div>
  )
}

function Tools({ editor, layer, at, count }: { editor: DrawEditor; layer: DrawLayer; at: number; count: number }) {
  const { id, kind, name } = layer
  const isOnly = count < 2
  const more = (): ContextMenuItem[] => [
    { label: 'Duplicate layer', icon: 'control_point_duplicate', onClick: () => editor.run('layer.duplicate', id) },
    { label: 'Merge down', icon: 'merge', disabled: at === 0, onClick: () => editor.run('layer.mergeDown', id) },
    ...(kind === 'vector'
      ? [{ label: 'Rasterize layer — turn its shapes into pixels', icon: 'grid_on', onClick: () => editor.run('layer.rasterize', id) }]
      : []),
    { separator: true },
    {
      label: 'Delete layer',
      icon: 'delete',
      danger: true,
      disabled: isOnly,
      ...(isOnly && { hint: 'A document needs at least one layer' }),
      onClick: () => {
        editor.run('layer.delete', id)
        // The button that had the keyboard goes with its layer.
        editor.ui.focus()
      },
    },
  ]
  return (
    <span className={styles.tools}>
      <IconButton
        icon="arrow_upward"
        label="Move layer up"
        small
        disabled={at === count - 1}
        onClick={() => editor.run('layer.move', { id, delta: 1 })}
      />
      <IconButton
        icon="arrow_downward"
        label="Move layer down"
        small
        disabled={at === 0}
        onClick={() => editor.run('layer.move', { id, delta: -1 })}
      />
      <IconButton
        icon="more_horiz"
        label={`More for ${name}`}
        small
        aria-haspopup="menu"
        onClick={(event) => openMenu(event.currentTarget, more(), { label: name })}
      />
    </span>
  )
}
export default { id: 'layers', title: 'Layers', icon: 'layers', order: 10, Body: Layers } satisfies DrawPanel
