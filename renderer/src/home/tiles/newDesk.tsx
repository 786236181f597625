import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { HomeActionTile } from '../actions/HomeActionTile.tsx'

export default () => (
  <HomeActionTile
    name="New desk"
    icon="add_circle"
    tone="sky"
    entity={{ kind: 'action', id: 'new-desk' }}
    testid="home-new-desk"
    onPress={() => startNewDeskFlow()}
  />
)
