export { CompactVaultPanel } from './CompactVaultPanel.tsx'
export { VaultButtons } from './signIn/VaultButtons.tsx'
