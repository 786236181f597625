import { CompactChatPanel } from '../../messages/index.ts'
import { HomeCard } from '../cards/HomeCard.tsx'

export default () => (
  <HomeCard title="Chat" icon="forum" tone="sky">
    <CompactChatPanel />
  </HomeCard>
)
