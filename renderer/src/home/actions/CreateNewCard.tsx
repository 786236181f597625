import type { DocType } from '../../../../shared/records/document.ts'
import { documentEditorOf } from '../../lib/documents/editors.tsx'
import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { startBlankDocument } from '../../lib/services/newDocument.ts'
import { HomeCard } from '../cards/HomeCard.tsx'
import type { HomeSize } from '../types.ts'
import { type ActionTile, ActionTiles } from './ActionTiles.tsx'

const app = (id: string) => ({ kind: 'app' as const, id })
const TILES: readonly (ActionTile & { docType?: DocType })[] = [
  {
    label: 'Document',
    icon: 'description',
    tone: 'purple',
    entity: app('docs'),
    docType: 'doc',
    testid: 'home-create-doc',
    run: () => startBlankDocument('doc'),
  },
  {
    label: 'Spreadsheet',
    icon: 'table_chart',
    tone: 'cyan',
    entity: app('sheets'),
    docType: 'sheet',
    testid: 'home-create-sheet',
    run: () => startBlankDocument('sheet'),
  },
  {
    label: 'Deck',
    icon: 'slideshow',
    tone: 'pink',
    entity: app('slides'),
    docType: 'slides',
    testid: 'home-create-slides',
    run: () => startBlankDocument('slides'),
  },
  { label: 'Desk', icon: 'desk', tone: 'sky', entity: app('ombridesk'), testid: 'home-create-desk', run: () => startNewDeskFlow() },
]

export const CreateNewCard = ({ size }: { size?: HomeSize }) => (
  <HomeCard title="Create new" icon="add_circle" tone="purple" data-testid="home-create">
    <ActionTiles tiles={TILES.filter(({ docType }) => !docType || documentEditorOf(docType))} wide={size === 'md'} />
  </HomeCard>
)
