import { AnalyticsCard } from '../cards/AnalyticsCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <AnalyticsCard variant={size === 'lg' ? 'full' : 'compact'} />
