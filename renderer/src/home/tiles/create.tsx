import { CreateNewCard } from '../actions/CreateNewCard.tsx'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <CreateNewCard size={size} />
