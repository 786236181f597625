import { StandupCard } from '../radar/StandupCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <StandupCard small={size === 'md'} />
