import { OverdueCard } from '../cards/OverdueCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <OverdueCard variant={size === 'lg' ? 'full' : 'compact'} />
