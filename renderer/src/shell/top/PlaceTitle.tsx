// Says in the top bar where the user is.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useDesksNamed, useOpenDeskId } from '../../lib/services/openDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { placeNameOf } from '../root/placeNames.ts'
import { trayKeyOf } from '../tray/trayKeys.ts'
import { useTrayLabel } from '../tray/trayLabels.ts'
import styles from './PlaceTitle.module.css'

export function PlaceTitle() {
  const view = useViewStore((state) => state.view)
  const tab = useTrayLabel(view)
  // An open desk has its own menu here.
  const deskId = useOpenDeskId()
  const isDesk = useNodeStore((state) => !!deskId && state.nodes.some(({ id }) => id === deskId))
  const isNamed = useDesksNamed()
  if (isDesk || (deskId && !isNamed)) return <span className={styles.split} />
  // A document says its own name just below, and once more in its tab.
  const isDocument = view.kind === 'document' || (view.kind === 'office' && !!view.doc)
  const { label, icon } = isDocument ? placeNameOf({ kind: 'documents' }) : trayKeyOf(view) ? tab : placeNameOf(view)
  return (
    <>
      <span className={styles.split} />
      <h1 className={styles.place} data-lasting>
        <SymbolIcon name={icon} size={18} />
        <span>{label}</span>
      </h1>
    </>
  )
}
