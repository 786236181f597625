import { ContinueCard } from '../cards/ContinueCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <ContinueCard size={size} />
