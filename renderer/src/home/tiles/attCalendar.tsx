import { ComingUpCard } from '../../focusLists/index.ts'
import { focusSize } from '../cards/focusSize.ts'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <ComingUpCard size={focusSize(size)} />
