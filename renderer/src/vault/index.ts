export { CompactVaultPanel } from './CompactVaultPanel.tsx'
export { fillByItself } from './signIn/fillSignIn.ts'
export { VaultButtons } from './signIn/VaultButtons.tsx'
