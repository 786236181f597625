import { CompactVaultPanel } from '../../vault/index.ts'
import { HomeCard } from '../cards/HomeCard.tsx'

export default () => (
  <HomeCard title="OmbrixVault" icon="lock" tone="stone">
    <CompactVaultPanel />
  </HomeCard>
)
