// What a desk without widgets says.

import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { useNodeCanvasOrigin } from '../../lib/services/deskRequests.ts'
import { bringBack, parkedWidgets } from '../../lib/services/parkDesk.ts'
import { useOfWidgets, useWidgetStore } from '../../lib/stores/widgets.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { tellNotSaved } from '../frame/moveWidgets.ts'
import { openDeskDialog } from '../panels/deskDialog.ts'
import { addObject } from './addObject.ts'
import styles from './DeskCanvas.module.css'

/**
 * Chooses between three messages for the desk, or none, and rests on the widget store throughout.
 * A failed load comes first, whatever else holds. After it, a loaded desk with nothing left
 * standing but with archived widgets offers to bring them back. The invitation to a clear desk
 * comes last and gives way to a canvas origin. Its buttons add a widget through addObject or open
 * the setup dialog.
 */
export function EmptyDesk() {
  // Both halves are needed: without them the desk would be called empty while its widgets are
  // still being read.
  const isLoaded = useWidgetStore((state) => !!state.layoutHydratedFor && !state.loadingFor)
  // Archived and pinned widgets and the minimap do not count, so a desk holding just a minimap and
  // a pinned note is empty.
  const hasNone = useOfWidgets((widgets) => !widgets.some((widget) => !widget.archived && !widget.pinned && widget.kind !== 'minimap'))
  const isEmpty = isLoaded && hasNone
  const deskId = useWidgetStore((state) => state.deskId)
  // Counts every archived widget. Zero is falsy, so the branch for parked widgets is then passed
  // over.
  const parked = useOfWidgets((widgets) => widgets.filter((widget) => widget.archived).length)
  const hasKit = useNodeCanvasOrigin(deskId) !== undefined
  const failure = useWidgetStore((state) => state.loadError)
  const add = (kind: string) => {
    const entry = findWidgetKind(kind)
    // A kind that is not found adds nothing. A failure while adding is told to the user.
    if (entry) addObject(entry).catch(tellNotSaved)
  }
  if (failure) {
    return (
      <div className={styles.empty}>
        <EmptyState
          icon="warning"
          title="This desk could not be opened"
          action={<Button onClick={() => deskId && void useWidgetStore.getState().loadForTask(deskId)}>Try again</Button>}
        >
          Nothing on it is lost. {failure}
        </EmptyState>
      </div>
    )
  }
  if (isEmpty && parked) {
    return (
      <div className={styles.empty}>
        <EmptyState
          icon="inventory_2"
          title={`${parked} parked`}
          action={
            <Button tone="primary" onClick={() => void bringBack(parkedWidgets().map(({ id }) => id))}>
              {parked === 1 ? 'Bring it back' : 'Bring all back'}
            </Button>
          }
        >
          Nothing is lost: what stood here waits until you want it again.
        </EmptyState>
      </div>
    )
  }
  // Gives false when a condition fails, which React draws as nothing.
  return (
    isEmpty &&
    !hasKit && (
      <div className={styles.empty}>
        <EmptyState
          icon="desk"
          title="A clear desk"
          action={
            <span className={styles.actions}>
              <Button icon="description" onClick={() => add('note')}>
                Add a note
              </Button>
              <Button icon="checklist" onClick={() => add('task-list')}>
                Add tasks
              </Button>
              <Button icon="auto_awesome" tone="soft" onClick={() => deskId && openDeskDialog('setup', deskId)}>
                Set it up with AI
              </Button>
            </span>
          }
        >
          Put down what this piece of work needs, and nothing else.
        </EmptyState>
      </div>
    )
  )
}
