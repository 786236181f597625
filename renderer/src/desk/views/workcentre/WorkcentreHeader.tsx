// The line above the tiles.
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { isArrangingBlocked } from '../../menus/arrangeGate.ts'
import styles from './Tiles.module.css'
import { changeWorkcentre, useWorkcentreStore } from './workcentre.ts'

const HINT =
  'Tiles grow to fill the space. Drag a title to move — the outline shows where it lands; drag in files, links or apps the same way. Drag an edge to set a size; double-click the corner to fit again. Saved on this device.'

export function WorkcentreHeader({ deskId }: { deskId: string }) {
  const hidden = useWorkcentreStore(({ loadedFor, saved }) => (loadedFor === deskId ? (saved?.hidden?.length ?? 0) : 0))
  const showAll = () => {
    const { saved } = useWorkcentreStore.getState()
    if (saved && !isArrangingBlocked('hide')) changeWorkcentre('Show all tiles', { ...saved, hidden: [] })
  }
  return (
    <header className={styles.header} data-desk-view-host>
      <SymbolIcon name="grid_view" size={18} />
      <h2>Workcentre</h2>
      <IconButton small icon="info" label={HINT} />
      <span className={styles.grow} />
      {hidden > 0 && (
        <Button
          tone="plain"
          icon="visibility"
          data-tip="Show every hidden work widget in the Workcentre again"
          data-testid="workcentre-show-all"
          onClick={showAll}
        >
          {hidden} hidden · Show all
        </Button>
      )}
    </header>
  )
}
