import { ActivityCard } from '../cards/ActivityCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <ActivityCard variant={size === 'lg' ? 'full' : 'compact'} />
