// The layers of the open page, the upper ones first.
import { BASE_LAYER_ID, DIAGRAM_LIMITS } from '../../../../shared/diagrams/types.ts'
import { LayerRow } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { addLayer, deleteLayer, layersOf, moveSelectionToLayer, updateLayer } from '../actions/pages.ts'
import { showAllHidden } from '../actions/shapes.ts'
import type { DiagramContext } from '../editor/context.ts'
import { pageOf, useDiagramAtRest } from '../editor/session.ts'
import styles from './panels.module.css'

export function LayersPanel({ context }: { context: DiagramContext }) {
  const { session, readOnly } = context
  const { nodes, layers: stored = [] } = useDiagramAtRest(pageOf)
  const hasSelection = useDiagramAtRest(({ selection }) => selection.nodes.size + selection.edges.size > 0)
  const hidden = nodes.filter((node) => node.hidden).length
  const isStored = stored.length > 0
  const countOn = (id: string) => nodes.filter(({ layerId = BASE_LAYER_ID }) => layerId === id).length
  return (
    <div className={styles.layers}>
      <header>
        <span>Top of the list draws on top</span>
        <Button icon="add" tone="plain" disabled={readOnly} onClick={() => addLayer(session)}>
          Add layer
        </Button>
      </header>
      <ul>
        {layersOf(session)
          .toReversed()
          .map(({ id, name, visible, locked }) => (
            <LayerRow
              key={id}
              name={name}
              visible={visible}
              locked={locked}
              disabled={readOnly || !isStored}
              mostLetters={DIAGRAM_LIMITS.name}
              detail={countOn(id)}
              onVisible={(next) => updateLayer(session, id, { visible: next })}
              onLocked={(next) => updateLayer(session, id, { locked: next })}
              onRename={(next, { run }) => updateLayer(session, id, { name: next }, run)}
            >
              <button
                type="button"
                data-tip="Move selection to this layer"
                disabled={readOnly || !hasSelection}
                onClick={() => moveSelectionToLayer(session, id === BASE_LAYER_ID ? undefined : id)}
              >
                Move here
              </button>
              {isStored && id !== BASE_LAYER_ID && (
                <IconButton
                  icon="delete"
                  label="Delete layer (shapes move to Base)"
                  small
                  disabled={readOnly}
                  onClick={() => deleteLayer(session, id)}
                />
              )}
            </LayerRow>
          ))}
      </ul>
      {!isStored && <p>Add a layer to show, hide or lock groups of shapes together.</p>}
      {hidden > 0 && (
        <footer>
          <span>
            {hidden} hidden shape{hidden === 1 ? '' : 's'} on this page
          </span>
          <Button tone="plain" disabled={readOnly} onClick={() => showAllHidden(session)}>
            Show all hidden
          </Button>
        </footer>
      )}
    </div>
  )
}
