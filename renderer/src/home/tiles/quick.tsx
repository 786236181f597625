import { QuickActionsCard } from '../actions/QuickActionsCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <QuickActionsCard size={size} />
