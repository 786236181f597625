// Says in the top bar where the user is.
import { findAppOfDocument } from '../../lib/catalogue/navSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useDesksNamed, useOpenDeskId } from '../../lib/services/openDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'
import { placeNameOf } from '../root/placeNames.ts'
import { trayKeyOf } from '../tray/trayKeys.ts'
import { useTrayDocument, useTrayLabel } from '../tray/trayLabels.ts'
import styles from './PlaceTitle.module.css'

export function PlaceTitle() {
  const view = useViewStore((state) => state.view)
  const tab = useTrayLabel(view)
  const { document, isDocument } = useTrayDocument(view)
  // An open desk has its own menu here.
  const deskId = useOpenDeskId()
  const isDesk = useNodeStore((state) => !!deskId && state.nodes.some(({ id }) => id === deskId))
  const isNamed = useDesksNamed()
  if (isDesk || (deskId && !isNamed)) return <span className={styles.split} />
  // A document says its own name just below, and once more in its tab.
  const app = findAppOfDocument(document?.docType)
  const page: View = app ? { kind: 'office', app: app.key } : { kind: 'documents' }
  const { label, icon } = isDocument ? placeNameOf(page) : trayKeyOf(view) ? tab : placeNameOf(view)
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
