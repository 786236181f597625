import { StartHereCard } from '../cards/StartHereCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <StartHereCard variant={size === 'lg' ? 'full' : 'compact'} />
