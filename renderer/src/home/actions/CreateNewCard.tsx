import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { HomeCard } from '../cards/HomeCard.tsx'
import type { HomeSize } from '../types.ts'
import { type ActionTile, ActionTiles } from './ActionTiles.tsx'
import { createBlankDocument } from './createThings.ts'

const app = (id: string) => ({ kind: 'app' as const, id })
const TILES: readonly ActionTile[] = [
  {
    label: 'Document',
    icon: 'description',
    tone: 'purple',
    entity: app('docs'),
    testid: 'home-create-doc',
    run: () => createBlankDocument('doc'),
  },
  {
    label: 'Spreadsheet',
    icon: 'table_chart',
    tone: 'cyan',
    entity: app('sheets'),
    testid: 'home-create-sheet',
    run: () => createBlankDocument('sheet'),
  },
  {
    label: 'Deck',
    icon: 'slideshow',
    tone: 'pink',
    entity: app('slides'),
    testid: 'home-create-slides',
    run: () => createBlankDocument('slides'),
  },
  { label: 'Desk', icon: 'desk', tone: 'sky', entity: app('ombridesk'), testid: 'home-create-desk', run: () => startNewDeskFlow() },
]

export const CreateNewCard = ({ size }: { size?: HomeSize }) => (
  <HomeCard title="Create new" icon="add_circle" tone="purple" data-testid="home-create">
    <ActionTiles tiles={TILES} wide={size === 'md'} />
  </HomeCard>
)
