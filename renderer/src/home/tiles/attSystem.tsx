import { SystemCard } from '../../focusLists/index.ts'
import { focusSize } from '../cards/focusSize.ts'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <SystemCard size={focusSize(size)} />
