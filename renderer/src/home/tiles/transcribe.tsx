import { HomeActionCard } from '../actions/HomeActionCard.tsx'
import { HomeActionTile } from '../actions/HomeActionTile.tsx'
import { openHomeDialog } from '../dialogs/homeDialogs.ts'
import type { TileProps } from '../types.ts'

const shared = { icon: 'mic', tone: 'rose', entity: { kind: 'action', id: 'transcribe' }, testid: 'home-transcribe' } as const
const press = () => openHomeDialog('transcribe')

export default ({ size }: TileProps) =>
  size === 'md' ? (
    <HomeActionCard {...shared} title="Transcribe" blurb="Say it once. Keep it forever" action="Record" onPress={press} />
  ) : (
    <HomeActionTile {...shared} name="Transcribe" onPress={press} />
  )
