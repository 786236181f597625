import { HomeActionCard } from '../actions/HomeActionCard.tsx'
import { HomeActionTile } from '../actions/HomeActionTile.tsx'
import { openHomeDialog } from '../dialogs/homeDialogs.ts'
import type { TileProps } from '../types.ts'

const shared = { icon: 'video_call', tone: 'violet', entity: { kind: 'app', id: 'meet' }, testid: 'home-new-meeting' } as const
const press = () => openHomeDialog('new-meeting')

export default ({ size }: TileProps) =>
  size === 'md' ? (
    <HomeActionCard {...shared} title="New meeting" blurb="Face to face beats forty messages" action="Start" onPress={press} />
  ) : (
    <HomeActionTile {...shared} name="New meeting" onPress={press} />
  )
