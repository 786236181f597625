// The buttons in the header of a tile.
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useWidget } from '../../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { isArrangingBlocked } from '../../menus/arrangeGate.ts'
import { openInFullView, showOnCanvas } from '../viewParts.ts'
import styles from './Tiles.module.css'
import { fitTileAgain } from './tileGestures.ts'
import { changeWorkcentre, useWorkcentreStore } from './workcentre.ts'

function hide(id: string) {
  const { layout } = useWorkcentreStore.getState()
  if (!layout || isArrangingBlocked('hide')) return
  const { [id]: _, ...items } = layout.items
  changeWorkcentre('Hide tile', { ...layout, items, hidden: [...(layout.hidden ?? []), id] })
}

export function TileControls({ id }: { id: string }) {
  const widget = useWidget(id)
  const isFixed = useWorkcentreStore(({ layout }) => !!layout?.items[id]?.fixW || !!layout?.items[id]?.fixH)
  if (!widget) return null
  const title = widgetDisplayTitle(widget)
  const button = (icon: string, label: string, tip: string, onClick: () => void) => (
    <IconButton small iconSize={14} icon={icon} label={label} data-tip={tip} onClick={onClick} />
  )
  return (
    <span className={styles.controls} data-no-drag>
      {isFixed &&
        button('fit_screen', `Fit ${title} to the space again`, 'Fit the space again (grow with the free room around it)', () =>
          fitTileAgain(id),
        )}
      {button('open_in_full', `Open ${title} in full view`, 'Open in full view', () => openInFullView(widget))}
      {!widget.pinned && button('my_location', `Show ${title} on the canvas`, 'Show on the canvas', () => showOnCanvas(widget))}
      {button('visibility_off', `Hide ${title} from the Workcentre`, 'Hide from the Workcentre (it stays on the desk)', () => hide(id))}
    </span>
  )
}
