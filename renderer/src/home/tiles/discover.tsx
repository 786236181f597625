import { useChatStore } from '../../assistant/index.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { HomeActionTile } from '../actions/HomeActionTile.tsx'

function discover() {
  const { newConversation, setMode, setPendingContext } = useChatStore.getState()
  newConversation()
  setMode('discovery')
  setPendingContext({ kind: 'workspace', label: 'a new idea', title: '', icon: 'ombrix:discover' })
  useNodeStore.getState().setActive(null)
  useViewStore.getState().goOmbrix()
}

export default () => (
  <HomeActionTile
    name="Discover"
    icon="explore"
    tone="amber"
    entity={{ kind: 'action', id: 'discover' }}
    testid="home-discover"
    onPress={discover}
  />
)
