import { FocusTimerCard } from '../cards/FocusTimerCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <FocusTimerCard size={size} />
