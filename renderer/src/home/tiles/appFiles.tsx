import { CompactFilesPanel } from '../../files/index.ts'
import { HomeCard } from '../cards/HomeCard.tsx'

export default () => (
  <HomeCard title="Files" icon="folder" tone="sky">
    <CompactFilesPanel />
  </HomeCard>
)
