import { AttentionQueuesCard } from '../../focusLists/index.ts'
import { focusSize } from '../cards/focusSize.ts'
import type { TileProps } from '../types.ts'

export default ({ size }: TileProps) => <AttentionQueuesCard size={focusSize(size)} storageKey="home.attention.section" />
