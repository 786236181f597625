// The layers of the open page, the upper ones first.
import { useState } from 'react'
import { BASE_LAYER_ID, DIAGRAM_LIMITS } from '../../../../shared/diagrams/types.ts'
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
  const [naming, setNaming] = useState<string | null>(null)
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
            <li key={id}>
              <IconButton
                icon={visible ? 'visibility' : 'visibility_off'}
                label={visible ? 'Hide layer' : 'Show layer'}
                small
                disabled={readOnly || !isStored}
                onClick={() => updateLayer(session, id, { visible: !visible })}
              />
              <IconButton
                icon={locked ? 'lock' : 'lock_open'}
                label={locked ? 'Unlock layer' : 'Lock layer'}
                small
                disabled={readOnly || !isStored}
                onClick={() => updateLayer(session, id, { locked: !locked })}
              />
              {naming === id ? (
                <input
                  // biome-ignore lint/a11y/noAutofocus: it stands where the name was that somebody wants to change
                  autoFocus
                  aria-label="Name of the layer"
                  maxLength={DIAGRAM_LIMITS.name}
                  defaultValue={name}
                  onKeyDown={(event) => {
                    event.stopPropagation()
                    if (event.key === 'Escape') event.currentTarget.value = name
                    if (event.key === 'Enter' || event.key === 'Escape') event.currentTarget.blur()
                  }}
                  onBlur={(event) => {
                    updateLayer(session, id, { name: event.target.value.trim() || name })
                    setNaming(null)
                  }}
                />
              ) : (
                // biome-ignore lint/a11y/noStaticElementInteractions: the name is also changed by F2 on the row's buttons nowhere; a second press on it suffices
                <span onDoubleClick={() => isStored && !readOnly && setNaming(id)}>
                  {name} <small>{countOn(id)}</small>
                </span>
              )}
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
            </li>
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
