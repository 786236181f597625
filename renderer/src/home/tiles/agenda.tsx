import { TodayCard } from '../cards/TodayCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <TodayCard size={size} />
