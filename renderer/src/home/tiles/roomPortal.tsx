import { RoomPortalCard } from '../actions/RoomPortalCard.tsx'
import { chooseTarget } from '../grid/setUp.ts'
import type { TileProps } from '../types.ts'

export default function RoomPortal({ size, config, setConfig }: TileProps) {
  const choose = async () => {
    const chosen = await chooseTarget('room-portal')
    if (chosen) setConfig(chosen)
  }
  return <RoomPortalCard roomId={typeof config.roomId === 'string' ? config.roomId : null} size={size} onChoose={choose} />
}
