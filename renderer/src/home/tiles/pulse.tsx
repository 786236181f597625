import { PulseCard } from '../cards/PulseCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <PulseCard variant={size === 'lg' ? 'full' : 'compact'} />
