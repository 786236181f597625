import { PinnedDeskCard } from '../actions/PinnedDeskCard.tsx'
import { chooseTarget } from '../grid/setUp.ts'
import type { TileProps } from '../types.ts'

export default function PinnedDesk({ size, config, setConfig, addCard }: TileProps) {
  const choose = async () => {
    const chosen = await chooseTarget('pinned-desk')
    if (chosen) setConfig(chosen)
  }
  return (
    <PinnedDeskCard
      deskId={typeof config.deskId === 'string' ? config.deskId : null}
      onChoose={choose}
      onAddAnother={size === 'md' ? () => addCard('pinned-desk') : undefined}
    />
  )
}
